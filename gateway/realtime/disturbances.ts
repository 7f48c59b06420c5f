import type { EventFrame } from './types'

type EventMatch = (frame: EventFrame) => boolean

/** What a test can make go wrong on the way to the client. */
export interface DisturbanceSwitches {
  /** New connections get no hello. */
  withholdHello(on?: boolean): void
  withholdPongs(on?: boolean): void
  /** Small events go out in chunks too. */
  chunkEverything(on?: boolean): void
  /** Leaves out the run event with this `seq`: the next time it is due, or in every replay as well. */
  skipSeq(seq: number, how?: 'once' | 'forever'): void
  /** Sends the run event with this `seq` twice, the next time it is due. */
  repeatSeq(seq: number): void
  /** Cuts the socket halfway through the next (matching) event; a chunked one, halfway through its chunks. */
  cutInNextEvent(match?: EventMatch): void
  /** Puts all of these switches back. */
  clearDisturbances(): void
}

type Fate = 'send' | 'skip' | 'repeat' | 'cut'

interface Rule {
  match: EventMatch
  fate: Fate
  isLasting: boolean
}

function hasSeq(seq: number): EventMatch {
  return ({ event, data }) => event === 'runtime' && 'seq' in data && data.seq === seq
}

export function createDisturbances() {
  const calm = { withholdsHello: false, withholdsPongs: false, chunksEverything: false }
  const modes = { ...calm }
  let rules: Rule[] = []

  const switches: DisturbanceSwitches = {
    withholdHello(on = true) {
      modes.withholdsHello = on
    },
    withholdPongs(on = true) {
      modes.withholdsPongs = on
    },
    chunkEverything(on = true) {
      modes.chunksEverything = on
    },
    skipSeq(seq, how = 'once') {
      rules.push({ match: hasSeq(seq), fate: 'skip', isLasting: how === 'forever' })
    },
    repeatSeq(seq) {
      rules.push({ match: hasSeq(seq), fate: 'repeat', isLasting: false })
    },
    cutInNextEvent(match = () => true) {
      rules.push({ match, fate: 'cut', isLasting: false })
    },
    clearDisturbances() {
      Object.assign(modes, calm)
      rules = []
    },
  }

  /** Uses up the first rule that matches, unless it is a lasting one. */
  function takeFate(frame: EventFrame): Fate {
    const rule = rules.find(({ match }) => match(frame))
    if (!rule) return 'send'
    if (!rule.isLasting) rules = rules.filter(other => other !== rule)
    return rule.fate
  }

  return { switches, modes, takeFate }
}

export type Disturbances = ReturnType<typeof createDisturbances>
