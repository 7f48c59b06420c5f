import { Pacer } from '../core/pacer'

/** Work that goes on by one step, up to its next `yield`, at each beat. */
export type Job = Generator<void, void>

/** The runs and tunings that are under way, by their ids. */
export class Jobs {
  readonly pacer: Pacer
  private readonly live = new Map<string, Job>()

  constructor(paceMs: number) {
    this.pacer = new Pacer(paceMs, { isPending: () => this.live.size > 0, beat: () => this.stepAll() })
  }

  /** Takes the place of a job of the same id. */
  start(id: string, job: Job): void {
    this.live.set(id, job)
    this.pacer.update()
  }

  stepAll(): void {
    for (const id of [...this.live.keys()]) this.step(id)
  }

  /** Plays one job at once, until it has got far enough or has ended. */
  playUntil(id: string, isFarEnough: () => boolean): void {
    while (this.live.has(id) && !isFarEnough()) this.step(id)
  }

  private step(id: string): void {
    if (!this.live.get(id)?.next().done) return
    this.live.delete(id)
    this.pacer.update()
  }
}
