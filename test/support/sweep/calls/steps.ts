/** What the tables of calls have in common. */
import type { FailureName } from '../faults'
import type { Screen } from '../screen'

/** For a write whose reply is not read. */
export const ANY_RECEIPT: FailureName[] = ['null', '[null]', '{}']

/** For a file, whose bytes may be anything. */
export const ANY_CONTENT: FailureName[] = ['null', 'text', '[null]', '{}']

export const press =
  (...names: (string | RegExp)[]) =>
  async (screen: Screen) => {
    for (const name of names) await screen.press(name)
  }

export const shows = (text: string | RegExp) => (screen: Screen) => screen.shows(text)
export const lacks = (text: string | RegExp) => (screen: Screen) => !screen.shows(text)
export const hasNoMessage = (screen: Screen) => screen.messages().length === 0
export const offers = (name: string | RegExp) => (screen: Screen) => screen.has(name)
