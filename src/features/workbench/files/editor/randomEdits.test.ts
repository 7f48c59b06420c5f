/**
 * A user and the agent add numbered lines to one file while replies are late or lost and the app restarts.
 * `HISTORY_SEEDS=17` replays a seed, `HISTORY_SEEDS=100-400` tries a range. The sockets are real, so a failure that
 * hangs on a close race may take a few replays.
 */
import type { HeldCall } from '@gateway/core/faults'
import { createRandom } from '@test/support/history/random'
import { useNextRig } from '@test/support/nextStore'
import { aFileTab } from '@test/support/shell'
import { expect, it, onTestFailed, onTestFinished } from 'vitest'
import { GatewayApi } from '@/services/api/gatewayApi'
import { ignore } from '@/utils/attempt'
import { createAutosaveController } from './autosave'

const PATH = 'notes.txt'
const ID = `file:${PATH}`
const STEP_COUNT = 150
const ROUTES = ['GET workspace/files/content', 'PUT workspace/files/content']

const rig = useNextRig()
/**
 * A single number leaves `last` without a value, so it falls back to `first`: '17' gives one seed,
 * '100-400' gives 301, both ends included.
 */
const [first, last = first] = (process.env.HISTORY_SEEDS ?? '1-12').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

const linesOf = (text = '') => text.split('\n').filter(Boolean)
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

async function startApp() {
  const next = await rig.start()
  // The delay of 3 ms is of the same order as the pauses between steps, so autosave timers run out
  // between some steps and are restarted by others.
  const autosave = createAutosaveController({
    document: id => next.tabs.find(tab => tab.id === id),
    update: next.updateTab,
    generation: () => next.generation,
    save: GatewayApi.workspace.save,
    read: GatewayApi.workspace.read,
    changed: ignore,
    delay: 3,
  })
  return { next, autosave }
}

it.each(seeds)('loses no line without the user’s say (seed %i)', { timeout: 120_000 }, async seed => {
  const { faults, workspace } = rig.gateway
  const random = createRandom('edits', seed)
  const disk = workspace.filesOf(1001)
  const diary: string[] = []
  const heldCalls: HeldCall[] = []
  const versions = [{ draft: 'start\n', etag: disk.write(PATH, 'start\n') }]
  /** What must be on disk, and what must be on disk or in the draft. */
  const written = new Set(['start'])
  const typed = new Set<string>()
  let app = await startApp()
  onTestFailed(() => console.error(`${diary.join(', ')}\nReplay with HISTORY_SEEDS=${seed}`))
  onTestFinished(() => app.autosave.dispose())

  const onDisk = () => disk.read(PATH)!.toString()
  const draft = () => app.next.tabs[0].draft ?? ''
  const shownRemote = () => app.autosave.state(ID).remote

  function edit(text: string) {
    app.next.setTabDraft(ID, text)
    app.autosave.schedule(ID)
  }

  function type() {
    // The step's name is in the diary before the step runs, so its length differs from step to
    // step and no two lines are alike. Without that, a lost line could hide behind its double.
    typed.add(`user ${diary.length}`)
    edit(`${draft()}user ${diary.length}\n`)
  }

  function agentWrites() {
    const text = `${onDisk()}agent ${diary.length}\n`
    written.add(`agent ${diary.length}`)
    versions.push({ draft: text, etag: disk.write(PATH, text) })
  }

  /** What the two versions on screen differ in is given up knowingly. */
  function giveUp(lines: string[], kept: string[]) {
    // Only lines missing from the side that is kept leave the books. They go from both sets, since
    // a line may be the user's or the agent's.
    for (const line of lines.filter(candidate => !kept.includes(candidate))) {
      typed.delete(line)
      written.delete(line)
    }
  }

  function merge(): Promise<void> | undefined {
    const remote = shownRemote()
    if (!remote) return
    // The union of both sides, without doubles: a remote of 'start, agent 3' and a draft of
    // 'start, user 2' give 'start, agent 3, user 2'. Nothing is given up, so `giveUp` is not
    // called here.
    edit(`${[...new Set([...linesOf(remote.content), ...linesOf(draft())])].join('\n')}\n`)
    return app.autosave.overwrite(ID)
  }

  // Names are picked at random, so the repeated entries for typing and merging only raise their
  // odds.
  const steps: Record<string, () => unknown> = {
    type,
    typeMore: type,
    typeOn: type,
    agentWrites,
    merge,
    mergeAgain: merge,
    save: () => app.autosave.save(ID),
    poll: () => app.autosave.reconcile(ID),
    load: () => app.autosave.load(ID),
    compare: () => app.autosave.state(ID).status === 'conflict' && app.autosave.compare(ID),
    overwrite() {
      // Counted before the call, while the conflict still shows its remote version. Without one
      // the list is empty and nothing is given up.
      giveUp(linesOf(shownRemote()?.content), linesOf(draft()))
      return app.autosave.overwrite(ID)
    },
    discard() {
      if (!shownRemote()) return
      // Compared with the disk, not with the remote version on screen, because a reload reads the
      // file anew and the agent may have written since.
      giveUp(linesOf(draft()), linesOf(onDisk()))
      return app.autosave.reload(ID)
    },
    announce() {
      // Any earlier version may be announced, so the app has to cope with a stale text, and at
      // times with one that names no etag.
      const { draft: content, etag } = random.pick(versions)
      const resource = { kind: 'file', id: PATH, content, etag: random.chance(0.7) ? etag : undefined }
      app.next.captureResources({ channel: 'run:r1', data: { resource } })
    },
    hideOrShow: () => (random.chance(0.3) ? app.autosave.pause() : app.autosave.resume()),
    loseReply: () => faults.loseReply(random.pick(ROUTES)),
    failCall: () => faults.answer(random.pick(ROUTES), 503),
    holdReply: () => heldCalls.push(faults.hold(random.pick(ROUTES))),
    holdCall: () => heldCalls.push(faults.holdBeforeActing(random.pick(ROUTES))),
    release: () => heldCalls.splice(random.below(heldCalls.length), 1)[0]?.release(),
    releaseAll: () => heldCalls.splice(0).forEach(call => call.release()),
  }

  async function restart() {
    // Must come before the new app starts, which can only know of unsaved lines through what was
    // persisted.
    app.next.persistWorkspace()
    app.autosave.dispose()
    app = await startApp()
  }

  function expectNothingLost() {
    const saved = linesOf(onDisk())
    const kept = [...saved, ...linesOf(draft())]
    expect([...written].filter(line => !saved.includes(line))).toEqual([])
    expect([...typed].filter(line => !kept.includes(line))).toEqual([])
  }

  app.next.openTab(aFileTab(PATH, { needsValidation: true }))
  await app.autosave.load(ID)
  while (diary.length < STEP_COUNT) {
    const name = random.chance(0.02) ? 'restart' : random.pick(Object.keys(steps))
    diary.push(name)
    if (name === 'restart') await restart()
    else Promise.resolve(steps[name]()).catch(ignore)
    // The step above is not awaited, so it may still be running when the next one starts. The
    // short pause varies how far it gets, and the check then applies in the middle of calls too.
    await pause(random.below(6))
    expectNothingLost()
  }

  // Once all is calm, the user's own means bring both sides together.
  faults.clear()
  steps.releaseAll()
  await expect
    .poll(
      async () => {
        await app.autosave.reconcile(ID)
        // A conflict found by the poll is merged; otherwise `merge` gives undefined and a plain
        // save follows. A failure is ignored because the next round tries again, until draft and
        // disk agree.
        await (merge() ?? app.autosave.save(ID)).catch(ignore)
        return !app.next.tabs[0].dirty && draft() === onDisk()
      },
      { timeout: 20_000 },
    )
    .toBe(true)
  expectNothingLost()
})
