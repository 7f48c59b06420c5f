import { clearImmediate, clearTimeout, setImmediate, setTimeout } from 'node:timers'

interface Work {
  isPending(): boolean
  /** Does what is due in one beat. */
  beat(): void
}

/** The one timer of an area that plays its work beat by beat. It runs only while there is work, so an idle gateway keeps no process alive. */
export class Pacer {
  private isPaused = false
  private isClosed = false
  private cancelBeat: (() => void) | null = null
  private readonly idleWaiters: (() => void)[] = []

  constructor(
    public paceMs: number,
    private readonly work: Work,
  ) {}

  /** To be called whenever work may have appeared or gone. */
  update(): void {
    if (this.isPaused || this.isClosed || !this.work.isPending()) {
      this.cancel()
      for (const resolve of this.idleWaiters.splice(0)) resolve()
    } else if (!this.cancelBeat) {
      this.schedule()
    }
  }

  setPace(paceMs: number): void {
    this.paceMs = paceMs
    this.cancel()
    this.update()
  }

  setPaused(isPaused: boolean): void {
    this.isPaused = isPaused
    this.update()
  }

  whenIdle(): Promise<void> {
    return new Promise(resolve => {
      this.idleWaiters.push(resolve)
      this.update()
    })
  }

  close(): void {
    this.isClosed = true
    this.update()
  }

  private schedule(): void {
    const beat = () => {
      this.cancelBeat = null
      this.work.beat()
      this.update()
    }
    if (this.paceMs > 0) {
      const timer = setTimeout(beat, this.paceMs)
      this.cancelBeat = () => clearTimeout(timer)
    } else {
      const immediate = setImmediate(beat)
      this.cancelBeat = () => clearImmediate(immediate)
    }
  }

  private cancel(): void {
    this.cancelBeat?.()
    this.cancelBeat = null
  }
}
