/** What a user sets out to do, drawn from a seed. Conversations are named by their titles; null is the new one. */
import { createRandom } from './random'

export type Place = string | null

export interface SendIntention {
  kind: 'send'
  place: Place
  text: string
  /** Typed while the message is on its way. */
  nextDraft?: string
  /** The user turns to this conversation without waiting for the reply. */
  leavesFor?: string
}

export type Intention =
  | SendIntention
  | { kind: 'type'; place: Place; text: string }
  | { kind: 'visit'; place: Place }
  | { kind: 'read'; place: string }
  | { kind: 'resend'; place: string; turn: number; editedText?: string }
  | { kind: 'copy'; place: string; title: string; throughTurn?: number }
  | { kind: 'close-file'; place: string }

const STEPS = 14
/** The gateway's agent picks its script by these words. Its runs outlast a step, so that messages get queued. */
const Topics = ['黄金', '原油', '选股', '选股', '画图', '压缩', '失败']
/** These open tabs. Each is asked once: which of two runs that announce one tab is heard last is left to chance. */
const OutputTopics = ['脚本', '因子', '回测']

export function drawIntentions(seed: number): Intention[] {
  const random = createRandom(seed, 'intentions')
  const intentions: Intention[] = []
  const conversations = new Map<string, string[]>()
  const outputTopics = [...OutputTopics]
  let filePlace: string | undefined

  const somewhere = () => random.pick([...conversations.keys()])
  const hasOutput = (text: string) => OutputTopics.some(topic => text.includes(topic))

  function send(place: Place): void {
    const topic = (random.chance(0.3) && outputTopics.shift()) || random.pick(Topics)
    const text = `${topic}${intentions.length}`
    const title = place ?? text
    const aside = conversations.size > 0 && random.chance(0.3) ? { leavesFor: somewhere() } : undefined
    const typing = random.chance(0.4) ? { nextDraft: `接着写${intentions.length}` } : undefined
    intentions.push({ kind: 'send', place, text, ...(aside ?? typing) })
    conversations.set(title, [...(conversations.get(title) ?? []), text])

    if (topic === '脚本') filePlace = title
    // A message queued behind a failed run would wait for the user's word.
    if (topic === '失败' || random.chance(0.3)) intentions.push({ kind: 'read', place: title })
  }

  function resend(place: string): void {
    const texts = conversations.get(place)!
    const turn = random.below(texts.length)
    if (texts.slice(turn).some(hasOutput)) return
    const editedText = random.chance(0.5) ? `改问白银${intentions.length}` : undefined
    intentions.push({ kind: 'resend', place, turn, editedText })
    conversations.set(place, [...texts.slice(0, turn), editedText ?? texts[turn]])
  }

  function copy(place: string): void {
    const texts = conversations.get(place)!
    const throughTurn = random.chance(0.5) ? random.below(texts.length) : undefined
    const title = place + (throughTurn === undefined ? '（副本）' : '（分支）')
    if (conversations.has(title)) return
    intentions.push({ kind: 'copy', place, title, throughTurn })
    conversations.set(title, texts.slice(0, (throughTurn ?? texts.length) + 1))
  }

  function queue(place: string): void {
    send(place)
    send(place)
  }

  function closeFile(): void {
    if (filePlace) intentions.push({ kind: 'close-file', place: filePlace })
    filePlace = undefined
  }

  const anywhere = () => (random.chance(0.3) ? null : somewhere())
  const moves = [
    () => send(null),
    () => send(somewhere()),
    () => queue(somewhere()),
    () => resend(somewhere()),
    () => copy(somewhere()),
    () => intentions.push({ kind: 'type', place: anywhere(), text: `草稿${intentions.length}` }),
    () => intentions.push({ kind: 'visit', place: anywhere() }),
    closeFile,
  ]

  send(null)
  while (intentions.length < STEPS) random.pick(moves)()
  return intentions
}
