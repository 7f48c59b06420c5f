/** Everything around the app: time, the agent's progress, and what goes wrong on the way. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Fault, LoggedRequest } from '@gateway/core/faults'
import type { Gateway } from '@gateway/index'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { createRandom } from './random'

/** Before a restart the app goes to the background and saves. A kill gives it no time for that. */
export type Interruption = 'restart' | 'kill' | 'expiry' | 'other-user'

const REQUEST_FAULT_CHANCE = 0.2
const SOCKET_FAULT_CHANCE = 0.04
const INTERRUPTION_CHANCE = 0.15
const LONGEST_HOLD_TICKS = 40

export class World {
  /** What struck, in order: for the report of a failure. */
  readonly diary: string[] = []
  /** A read has failed. The store lets those of its own pass in silence, so the screen may lag behind. */
  hasFailedRead = false
  /** The agent and the socket do nothing but what `disturbRun` makes them do. */
  private isStill = false
  private readonly time
  private readonly interruptions
  private readonly callCounts = new Map<string, number>()
  private holds: { ticksLeft: number; release(): void }[] = []

  constructor(
    private readonly gateway: Gateway,
    private readonly seed: number,
    private isHostile: boolean,
  ) {
    this.time = createRandom(seed, 'time')
    this.interruptions = createRandom(seed, 'interruptions')
    gateway.conversation.pause()
    gateway.faults.take = request => (this.isHostile ? this.drawFault(request) : undefined)
  }

  /** A moment passes. Nothing depends on how much the app gets done in it. */
  async tick(): Promise<void> {
    if (this.isHostile && !this.isStill && this.time.chance(SOCKET_FAULT_CHANCE)) this.disturbSocket()
    if (!this.isStill && this.time.chance(0.5)) this.gateway.conversation.step(1 + this.time.below(6))

    for (const hold of this.holds) if (--hold.ticksLeft === 0) hold.release()
    this.holds = this.holds.filter(hold => hold.ticksLeft > 0)

    // In place of the seconds that the client waits before it tries again.
    if (realtimeClient.state === 'reconnecting' && this.time.chance(0.1)) realtimeClient.resume().catch(() => undefined)
    await sleep(1)
  }

  /** What cuts into the user's next request, if anything, and after how many ticks. */
  drawInterruption(): { kind: Interruption; afterTicks: number } | undefined {
    // Who comes back to a halted agent would wait for the end of its run in vain.
    if (!this.isHostile || this.isStill || !this.interruptions.chance(INTERRUPTION_CHANCE)) return undefined
    const kind = this.interruptions.pick(['restart', 'kill', 'kill', 'expiry', 'expiry', 'other-user'] as const)
    this.diary.push(kind)
    return { kind, afterTicks: this.interruptions.below(6) }
  }

  chance(probability: number): boolean {
    return this.isHostile && this.interruptions.chance(probability)
  }

  /** For a look at a run in mid-flight. */
  async standStill(look: () => Promise<void>): Promise<void> {
    this.isStill = true
    this.gateway.realtime.clearDisturbances()
    await look()
    this.gateway.realtime.clearDisturbances()
    this.isStill = false
  }

  /** The run goes on by two events, of which the client misses the first or both. */
  disturbRun(runId: string): void {
    const { conversation, realtime } = this.gateway
    const isCut = this.time.chance(0.5)
    this.diary.push(isCut ? 'socket cut while watching' : 'event skipped while watching')
    realtime.clearDisturbances()
    const sent = conversation.runEvents(runId).length
    if (isCut) realtime.cutAll()
    else realtime.skipSeq(sent + 1)
    conversation.step(2)
    // Only a later event gives a skipped one away.
    if (conversation.runEvents(runId).length === sent + 1) realtime.cutAll()
  }

  calmDown(): void {
    this.isHostile = false
    this.gateway.realtime.clearDisturbances()
  }

  /** The n-th call of a route meets the same fate in every replay, however the calls interleave. */
  private drawFault({ method, path }: LoggedRequest): Fault | undefined {
    const route = `${method} ${path.replace(/^.*\/api\//, '')}`
    const count = (this.callCounts.get(route) ?? 0) + 1
    this.callCounts.set(route, count)
    const random = createRandom(this.seed, route, count)
    if (!random.chance(REQUEST_FAULT_CHANCE)) return undefined

    const until = () =>
      new Promise<void>(release => this.holds.push({ ticksLeft: 1 + random.below(LONGEST_HOLD_TICKS), release }))
    const faults: Record<string, Fault> = {
      'reply lost': { kind: 'lose-reply' },
      'not reached': { kind: 'refuse-connection' },
      refused: { kind: 'answer', status: random.pick([409, 429, 500]), body: {} },
      'reply held': { kind: 'wait', until, afterActing: true },
      'request held': { kind: 'wait', until, afterActing: false },
    }
    const name = random.pick([...Object.keys(faults), 'reply lost', 'reply held'])
    this.diary.push(`${name}: ${route}`)
    if (method === 'GET' && faults[name].kind !== 'wait') this.hasFailedRead = true
    return faults[name]
  }

  private disturbSocket(): void {
    const { realtime } = this.gateway
    const seq = 1 + this.time.below(this.time.pick([4, 30]))
    const [name, strike] = this.time.pick<[string, () => void]>([
      ['socket cut', realtime.cutAll],
      ['socket cut in a frame', realtime.cutInNextEvent],
      [`event ${seq} skipped`, () => realtime.skipSeq(seq)],
      [`event ${seq} repeated`, () => realtime.repeatSeq(seq)],
      ['chunking switched', () => realtime.chunkEverything(this.time.chance(0.5))],
    ])
    this.diary.push(name)
    strike()
  }
}
