import type { RunStage } from '@/services/api/records/runs'
import { isRecord } from '@/utils/values'
import { timeOf } from './fields'

function hasCode(stage: unknown): stage is RunStage {
  return isRecord(stage) && typeof stage.code === 'string'
}

function isStage(stage: unknown): stage is RunStage {
  return hasCode(stage) && stage.code !== ''
}

/** A stage without a readable time never displaces another; of two with times the later wins, a tie goes to the new. */
function displaces(nextTime: number, heldTime: number): boolean {
  return !Number.isNaN(nextTime) && (Number.isNaN(heldTime) || nextTime >= heldTime)
}

/** Gives back one of the two objects, so the caller can tell which was chosen. */
export function pickNewerStage(held: unknown, next: unknown): RunStage | undefined {
  if (!isStage(next)) return hasCode(held) ? held : undefined
  if (!hasCode(held)) return next
  return displaces(timeOf(next.at), timeOf(held.at)) ? next : held
}

type Step =
  | { kind: 'entered'; stage: RunStage; time: number }
  | { kind: 'announced'; stage: RunStage; time: number; isBeforeFirstEvent: boolean }
  | { kind: 'stoppedWaiting'; time: number }

/**
 * What happened to a run's stage, kept as steps because two things come later: the base record's stage, on which
 * the steps are played, and the withdrawal of a stage event. Of stages entered in a row only the newest can ever
 * win, so the list stays a handful of steps long.
 */
export class StageTrack {
  private steps: Step[] = []

  /** A stage that follows from a runtime event. */
  enter(code: string, at: string | undefined): void {
    const time = timeOf(at)
    if (Number.isNaN(time)) this.enter(code, new Date().toISOString())
    else this.add({ kind: 'entered', stage: { code, at }, time })
  }

  /** The stage of a stage event. */
  announce(stage: unknown, { isBeforeFirstEvent }: { isBeforeFirstEvent: boolean }): void {
    if (isStage(stage)) this.add({ kind: 'announced', stage, time: timeOf(stage.at), isBeforeFirstEvent })
  }

  /** Clears the stage if it is the wait for the user's answer. */
  stopWaitingForUser(at: string | undefined): void {
    this.add({ kind: 'stoppedWaiting', time: timeOf(at) })
  }

  /** Forgets a stage event that a newer one has displaced: it cannot win any more and would only lengthen the list. */
  withdrawAnnouncement(): void {
    const remaining = this.steps.filter(step => step.kind !== 'announced')
    this.steps = []
    for (const step of remaining) this.add(step)
  }

  /** A base that had ended takes no stage event until a runtime event sets the run going again. */
  current(baseStage: unknown, { hadEnded }: { hadEnded: boolean }): RunStage | undefined {
    let stage = isStage(baseStage) ? baseStage : undefined
    let time = timeOf(stage?.at)

    for (const step of this.steps) {
      if (step.kind === 'stoppedWaiting') {
        const isEarlier = step.time < time
        if (stage?.code === 'waiting_user_input' && !isEarlier) stage = undefined
        continue
      }
      if (step.kind === 'announced' && step.isBeforeFirstEvent && hadEnded) continue
      if (!stage || displaces(step.time, time)) {
        stage = step.stage
        time = step.time
      }
    }
    return stage
  }

  private add(step: Step): void {
    const lastIndex = this.steps.length - 1
    const last = lastIndex >= 0 ? this.steps[lastIndex] : undefined
    if (step.kind !== 'entered' || last?.kind !== 'entered') this.steps.push(step)
    else if (displaces(step.time, last.time)) this.steps[lastIndex] = step
  }
}
