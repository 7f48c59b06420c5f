/** A user who carries out intentions through the store, and repeats what the screen says has failed. */
import { isDeepStrictEqual } from 'node:util'
import { expect } from 'vitest'
import { ApiError } from '@/services/api/apiError'
import { runLogoutHooks, saveTypedWork } from '@/stores/auth/logoutHooks'
import type { NextStore } from '@/stores/next'
import { removeUserStorage } from '@/stores/userStorage'
import { platform } from '../fakePlatform'
import { lendCredential } from '../gateway'
import type { useNextRig } from '../nextStore'
import type { Intention, Place, SendIntention } from './intentions'
import { effectsFor, shownConversation, shownRun, storedConversation, streamingRun } from './pictures'
import type { Interruption, World } from './world'

type Rig = ReturnType<typeof useNextRig>
type Outcome = 'done' | 'failed' | Interruption

/** Only a store that is stuck takes this long, also on a loaded machine. */
const PATIENCE_MS = 30_000
const GAVE_UP = '运行进度有缺失，正在同步会话结果'
const WATCH_CHANCE = 0.5
const WATCH_ROUNDS = 6
const EXPIRY_WHILE_TYPING_CHANCE = 0.5
const KILL_IN_A_PAUSE_CHANCE = 0.7

/** A call may fail on the way, and a path may move under a load. Any other error is a fault of the app. */
function asFailure(error: Error): 'failed' {
  if (error instanceof ApiError || error.message.startsWith('会话路径正在变化')) return 'failed'
  throw error
}

export class User {
  private next!: NextStore
  /** What the user has typed and closed. A sign-out forgets both, so they are done again after it. */
  private readonly drafts = new Map<Place, string>()
  private closedFilePlace: string | undefined
  private signOuts = 0
  private kills = 0

  constructor(
    private readonly rig: Rig,
    private readonly world: World,
    private readonly id: number,
    private readonly otherId: number,
  ) {}

  /** Plays the intentions and returns what there is to see in the end. */
  async live(intentions: Intention[]) {
    await this.launch()
    for (const intention of intentions) {
      this.world.diary.push(`> ${JSON.stringify(intention)}`)
      await this.carryOut(intention)
    }
    this.world.diary.push('> the end')
    this.world.calmDown()
    const picture = await this.lookAround()
    this.signOut()
    return picture
  }

  private async carryOut(intention: Intention): Promise<void> {
    switch (intention.kind) {
      case 'send':
        await this.send(intention)
        return this.world.chance(WATCH_CHANCE) ? this.watchTheAnswer(intention.place ?? intention.text) : undefined
      case 'type':
        await this.type(intention.place, intention.text)
        if (this.world.chance(EXPIRY_WHILE_TYPING_CHANCE)) {
          this.world.diary.push('expiry while typing')
          await this.signInAgain()
        }
        return this.world.chance(KILL_IN_A_PAUSE_CHANCE) ? this.pauseAndBeKilled(intention.text) : undefined
      case 'visit':
        return this.at(intention.place)
      case 'read':
        return this.readToTheEnd(intention.place)
      case 'resend':
        return this.resend(intention.place, intention.turn, intention.editedText)
      case 'copy':
        return this.copy(intention.place, intention.title, intention.throughTurn)
      case 'close-file':
        return this.closeFile(intention.place)
    }
  }

  // Waiting.

  private async repeatUntil(isDone: () => boolean | Promise<boolean>, complain?: () => void): Promise<void> {
    const deadline = Date.now() + PATIENCE_MS
    while (!(await isDone())) {
      if (Date.now() > deadline) {
        complain?.()
        throw new Error(`Never came true: ${isDone}`)
      }
      await this.world.tick()
    }
  }

  private async outcomeOf(action: Promise<unknown>): Promise<Outcome> {
    let isSettled = false
    const outcome = action.then(() => 'done' as const, asFailure).finally(() => (isSettled = true))
    await Promise.all([outcome, this.repeatUntil(() => isSettled)])
    return outcome
  }

  private insist(action: () => Promise<unknown>): Promise<void> {
    return this.repeatUntil(async () => (await this.outcomeOf(action())) === 'done')
  }

  /** Waits for a request that changes something. A restart or another user may cut in. */
  private async request(action: Promise<unknown>): Promise<Outcome> {
    const interruption = this.world.drawInterruption()
    if (!interruption) return this.outcomeOf(action)

    const abandoned = action.catch(() => undefined)
    for (let tick = 0; tick < interruption.afterTicks; tick += 1) await this.world.tick()
    if (interruption.kind === 'restart') await this.restart(abandoned)
    else if (interruption.kind === 'kill') await this.beKilled(abandoned)
    else if (interruption.kind === 'expiry') await this.signInAgain(abandoned)
    else await this.lendTheDevice(abandoned)
    return interruption.kind
  }

  // Coming and going.

  private launch(): Promise<void> {
    this.next = this.rig.launch(this.id)
    return this.insist(() => this.next.initialize(String(this.id)))
  }

  private async restart(abandoned: Promise<unknown>): Promise<void> {
    // As the app does when it goes to the background.
    this.next.persistWorkspace()
    await this.launch()
    await this.outcomeOf(abandoned)
  }

  /** What was typed a moment ago may be lost, and is typed again. A message on its way may not. */
  private async beKilled(abandoned: Promise<unknown>): Promise<void> {
    const unconfirmed = () => Object.values(this.next.pendingSubmissions).map(({ requestId }) => requestId)
    const before = unconfirmed()
    this.kills += 1
    await this.launch()
    expect(unconfirmed(), 'the unconfirmed messages after a kill').toEqual(before)

    await this.outcomeOf(abandoned)
    for (const [place, text] of this.drafts) await this.type(place, text)
  }

  /** Nothing but the passing of time saves the draft. */
  private async pauseAndBeKilled(draft: string): Promise<void> {
    this.world.diary.push('kill in a pause')
    await this.repeatUntil(() => JSON.stringify([...platform.storage.values()]).includes(`"${draft}"`))
    await this.launch()
    expect(Object.values(this.next.drafts), 'the drafts after a kill').toContain(draft)
  }

  private signOut(): void {
    const { userId } = this.next
    runLogoutHooks()
    removeUserStorage(userId)
    this.signOuts += 1
  }

  private signIn(userId: number): Promise<void> {
    lendCredential(this.rig.gateway, userId)
    return this.insist(() => this.next.initialize(String(userId)))
  }

  /** The session has run out, and nothing is lost by that. */
  private async signInAgain(abandoned: Promise<unknown> = Promise.resolve()): Promise<void> {
    saveTypedWork()
    runLogoutHooks()
    await this.signIn(this.id)
    await this.outcomeOf(abandoned)
  }

  private async lendTheDevice(abandoned: Promise<unknown>): Promise<void> {
    this.signOut()
    await this.signIn(this.otherId)
    await this.outcomeOf(abandoned)
    const { sessions, session, shownTurns, draft, tabs, pendingSubmissions, sessionOperation, busy } = this.next
    const ownIds = this.rig.gateway.conversation.sessions(this.otherId).map(({ id }) => id)
    expect(sessions.map(({ id }) => id)).toEqual(ownIds)
    expect({ session, shownTurns, draft, tabs, pendingSubmissions, sessionOperation, busy }).toEqual({
      session: null,
      shownTurns: [],
      draft: '',
      tabs: [],
      pendingSubmissions: {},
      sessionOperation: null,
      busy: false,
    })

    this.signOut()
    await this.signIn(this.id)
    for (const [place, text] of this.drafts) await this.type(place, text)
    if (this.closedFilePlace) await this.closeFile(this.closedFilePlace)
  }

  private sessionIdOf(place: Place): string | undefined {
    return this.rig.gateway.conversation.sessions(this.id).find(session => session.title === place)?.id
  }

  private isAt(place: Place): boolean {
    return this.next.session?.id === this.sessionIdOf(place) && !this.next.loading
  }

  private async open(place: Place): Promise<void> {
    if (place === null) this.next.newSession()
    else await this.outcomeOf(this.next.openSession(this.sessionIdOf(place)!))
  }

  /** Stays in a conversation until `isReady`, and then acts in that very moment. */
  private async at(place: Place, isReady = () => true, act = () => {}, complain?: () => void): Promise<void> {
    await this.repeatUntil(async () => {
      if (!this.isAt(place)) await this.open(place)
      if (!this.isAt(place)) return false
      if (isReady()) {
        act()
        return true
      }
      await this.attend()
      return false
    }, complain)
  }

  /** Does what the screen asks for. Nothing else may be needed to bring it up to date. */
  private async attend(): Promise<void> {
    const { next, world } = this
    const question = next.currentUserInputs?.requests.find(({ status }) => status === 'pending')
    if (question) {
      const choices = question.questions.map(({ id, options }) => [id, { selected_option_ids: [options[1].id] }])
      await this.request(next.answer(question.id, question.version, Object.fromEntries(choices)))
    } else if (next.sessionOperation?.state === 'unavailable') {
      next.watchSessionOperation()
    } else if (world.hasFailedRead) {
      world.hasFailedRead = false
      await this.outcomeOf(next.refreshVisibleState())
    }
  }

  // The intentions.

  private type(place: Place, text: string): Promise<void> {
    this.drafts.set(place, text)
    return this.at(place, undefined, () => this.next.setDraft(text))
  }

  /** Until the conversation has come to rest and the screen shows just what the gateway holds. */
  private readToTheEnd(place: string): Promise<void> {
    const stored = () => storedConversation(this.rig.gateway, this.sessionIdOf(place)!)
    const isAtRest = () => {
      if (this.next.running || this.next.operationBusy) return false
      const truth = stored()
      return !truth.isRunning && isDeepStrictEqual(shownConversation(this.next), truth)
    }
    return this.at(place, isAtRest, undefined, () => expect(shownConversation(this.next)).toEqual(stored()))
  }

  /** The end would mend whatever the live view has missed, so it is compared while the run is still going. */
  private watchTheAnswer(place: string): Promise<void> {
    const streaming = () => streamingRun(this.rig.gateway, this.sessionIdOf(place)!)
    const isUpToDate = () => !streaming() || isDeepStrictEqual(shownRun(this.next), streaming())
    const complain = () => expect(shownRun(this.next)).toEqual(streaming())
    const catchUp = () => this.at(place, isUpToDate, undefined, complain)
    const { commands } = this.rig.gateway.realtime

    return this.world.standStill(async () => {
      // Opened anew: earlier faults may rightly have made the store give up on this run's events. So may events that are
      // still on their way to a view that was opened a moment ago.
      await this.repeatUntil(async () => {
        this.next.setRealtimeError(null)
        await this.insist(() => this.next.openSession(this.sessionIdOf(place)!))
        await this.at(place, () => isUpToDate() || this.next.realtimeError === GAVE_UP, undefined, complain)
        return isUpToDate()
      }, complain)
      for (let round = 0; round < WATCH_ROUNDS; round += 1) {
        const run = streaming()
        if (!run) return
        const [live, known] = [this.next.runEvents[run.runId], commands.length]
        this.world.disturbRun(run.runId)
        await catchUp()

        if (this.next.runEvents[run.runId] !== live) continue
        const resumes = commands.slice(known).filter(it => it.type === 'subscribe' && it.channel === `run:${run.runId}`)
        for (const { after } of resumes)
          expect(after, 'where the run is resumed').toBeGreaterThanOrEqual(run.seqs.length)
      }
    })
  }

  /** Presses a button of the composer or of a message as soon as it is enabled. */
  private async press(place: Place, button: () => Promise<unknown>): Promise<Outcome> {
    let action!: Promise<unknown>
    const isEnabled = () => !this.next.busy && !this.next.operationBusy && !this.next.userInputNeedsAnswer
    await this.at(place, isEnabled, () => (action = button()))
    return this.request(action)
  }

  private countEffects(): number {
    return effectsFor(this.rig.gateway, this.id).filter(effect => !effect.includes(' answer ')).length
  }

  private async send({ place, text, nextDraft, leavesFor }: SendIntention): Promise<void> {
    const key = this.sessionIdOf(place) ?? 'new'
    const effectsBefore = this.countEffects()
    const lossesBefore = this.signOuts + this.kills
    this.drafts.delete(place)

    const typeAndSend = () => {
      this.next.setDraft(text)
      const sending = this.next.send()
      if (nextDraft) this.next.setDraft(nextDraft)
      if (leavesFor) this.next.openSession(this.sessionIdOf(leavesFor)!).catch(asFailure)
      return sending
    }

    await this.press(place, typeAndSend)
    await this.repeatUntil(async () => {
      // Text that is still in the composer is sent again, as anyone would. After a sign-out one has to look.
      const isUnsent = this.next.drafts[key] === text || this.countEffects() === effectsBefore
      if (this.next.pendingSubmissions[key]) await this.press(place, () => this.next.retrySubmission())
      else if (isUnsent) await this.press(place, typeAndSend)
      else return true
      return false
    })

    if (!nextDraft) return
    // Retyping it every time would hide a store that loses it.
    if (this.signOuts + this.kills === lossesBefore) this.drafts.set(place ?? text, nextDraft)
    else await this.type(place ?? text, nextDraft)
  }

  private async resend(place: string, turn: number, editedText?: string): Promise<void> {
    await this.readToTheEnd(place)
    const [message] = this.next.shownTurns[turn].messages
    const effectsBefore = this.countEffects()
    const button = () => this.next.resendMessage(message, editedText ?? message.content, editedText === undefined)

    await this.repeatUntil(async () => {
      const outcome = await this.press(place, button)
      const isRepeatable = outcome === 'failed' && this.next.pendingResend !== null
      return !isRepeatable && this.countEffects() > effectsBefore
    })
  }

  private async copy(place: string, title: string, throughTurn?: number): Promise<void> {
    await this.readToTheEnd(place)
    const turnId = throughTurn === undefined ? undefined : this.next.shownTurns[throughTurn].id
    const effectsBefore = this.countEffects()
    // The offer to retry goes away when the operation turns out to have started after all.
    const isDue = () => this.next.sessionOperation?.state === 'failed' || this.countEffects() === effectsBefore
    const button = async () => {
      if (isDue()) await this.next.startSessionOperation(turnId ? 'fork' : 'clone', turnId)
    }

    await this.repeatUntil(async () => {
      await this.press(place, button)
      return !isDue()
    })
    await this.repeatUntil(async () => {
      await this.attend()
      return this.sessionIdOf(title) !== undefined && !this.next.operationBusy
    })
  }

  private async closeFile(place: string): Promise<void> {
    const fileTab = () => this.next.workspaceTabs.find(tab => tab.kind === 'file')
    const signOutsBefore = this.signOuts
    await this.readToTheEnd(place)
    // Another sign-out has cut in, and the tab was closed after that one.
    if (this.closedFilePlace && this.signOuts > signOutsBefore) return

    await this.repeatUntil(async () => {
      if (!fileTab()) await this.open(place)
      if (!fileTab()) await this.outcomeOf(this.next.loadSessionResources(this.sessionIdOf(place)!))
      return this.isAt(place) && fileTab() !== undefined
    })
    this.next.closeTab(fileTab()!.id)
    // Else a kill might bring the tab back, and the user would have to look.
    this.next.persistWorkspace()
    this.closedFilePlace = place
  }

  private async lookAround() {
    const { gateway } = this.rig
    // The conversation on screen goes first: opening it anew would hide what it has missed.
    if (this.next.session) await this.readToTheEnd(this.next.session.title)

    const conversations: Record<string, object> = {}
    for (const { id, title } of gateway.conversation.sessions(this.id)) {
      // A copy that has just been finished may still lead away from here.
      await this.repeatUntil(async () => {
        await this.readToTheEnd(title)
        // The first may only join a load that was doomed before things calmed down.
        await this.outcomeOf(this.next.loadSessionResources(id).then(() => this.next.loadSessionResources(id)))
        return this.isAt(title)
      })
      const { draft, pendingSubmission, workspaceTabs } = this.next
      expect(draft, `the draft of ${title}`).toBe(this.drafts.get(title) ?? '')
      // Each user has factors and strategies of their own.
      const tabs = workspaceTabs.map(tab => tab.id.replace(/[0-9a-f]{24}/, 'id')).sort()
      conversations[title] = { ...shownConversation(this.next), draft, pendingSubmission, tabs }
    }

    await this.at(null)
    await this.outcomeOf(this.next.refreshSessions())
    const { draft, pendingSubmission, sessions, loading, busy } = this.next
    expect(draft, 'the draft of the new conversation').toBe(this.drafts.get(null) ?? '')
    const listed = sessions.map(session => session.title).sort()
    return { conversations, listed, draft, pendingSubmission, loading, busy, effects: effectsFor(gateway, this.id) }
  }
}
