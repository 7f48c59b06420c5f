import { end, say, started } from '../../../gateway/conversation/script'
import { ShortAnswers } from '../../../gateway/conversation/scripts/texts'
import { addressOf, type WebApp } from '../../../test/harness/web'
import { beginAnswer, chatRouteOf } from '../../../test/support/streamedAnswer'

export const CHAT_ANSWER = '.next-conversation-markdown'

/** Shows a conversation whose next answer has begun with `start`, and answers the function that appends text to it. */
export async function showChat({ page, gateway }: WebApp, earlierTurns: number, start: string) {
  const { conversation } = gateway
  const turns = Array.from({ length: earlierTurns }, (_unused, index) => ({
    text: `第 ${index + 1} 个问题`,
    script: [started(), say(ShortAnswers[index % ShortAnswers.length]), end('completed')],
  }))
  const sessionId = conversation.seedSession({ turns })
  // All in one page: turning through 25 of them takes far longer than the steps that are measured.
  await page.route(
    url => url.pathname.endsWith(`/sessions/${sessionId}/turns`),
    route => {
      const { path_revision } = conversation.snapshot(sessionId).session
      return route.fulfill({ json: { turns: conversation.turns(sessionId), has_more: false, path_revision } })
    },
  )
  await page.goto('about:blank')
  await page.goto(addressOf(chatRouteOf(sessionId)))
  const answers = page.locator(CHAT_ANSWER)
  await answers.nth(earlierTurns - 1).waitFor()

  const { write } = beginAnswer(gateway, sessionId)
  write(start)
  await answers.nth(earlierTurns).waitFor()
  return write
}

/** A chat that stopped following would draw nothing of the answer, and look fast. */
export async function requireEndInView({ page }: WebApp): Promise<void> {
  const { y, height } = (await page.locator(CHAT_ANSWER).last().boundingBox())!
  if (y + height > 2 * page.viewportSize()!.height) throw new Error('The chat did not follow the answer')
}
