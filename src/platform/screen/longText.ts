/** The mini-program refuses an update of its view above 1 MB, and the screen stays as it was. */
import { utf8Length } from '@/utils/utf8'
import { isWeixinPlatform } from '../probes'

/** With room for what else the update holds. */
const MAX_FIELD_BYTES = 1_000_000
/** At three bytes each they also stay below the 256 KB from which WeChat warns of a slow update. */
const MAX_SHOWN_CHARACTERS = 80_000

/** Whether a text field can be given the whole text. One that came up without it would lose the text on the next key. */
export function fitsTextField(text: string): boolean {
  return !isWeixinPlatform() || utf8Length(JSON.stringify(text)) <= MAX_FIELD_BYTES
}

/** The text, or as much of it as the platform can show. */
export function showableText(text: string): string {
  if (text.length <= MAX_SHOWN_CHARACTERS || !isWeixinPlatform()) return text
  return `${text.slice(0, MAX_SHOWN_CHARACTERS)}…（内容过长，后面的部分在小程序中不显示）`
}
