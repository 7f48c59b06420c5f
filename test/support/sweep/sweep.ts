/** Lets each call of a table go wrong in every way, on the real page against the local gateway. Needs jsdom. */
import type { Match } from '@gateway/core/faults'
import type { GatewayOptions } from '@gateway/index'
import { mount, type VueWrapper } from '@vue/test-utils'
import { getActivePinia } from 'pinia'
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { defineComponent, h, type Component, type VNode } from 'vue'
import AppDialogHost from '@/components/dialog/AppDialogHost.vue'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import AppSelectHost from '@/components/popups/AppSelectHost.vue'
import type { MainPageQuery } from '@/pages-sub/next/pageQuery'
import { credentialProvider } from '@/services/api/authGates'
import { useAuthStore } from '@/stores/auth'
import { installChartRig } from '../chartSurface'
import { platform } from '../fakePlatform'
import { sessionFor } from '../gateway'
import { until, useNextRig } from '../nextStore'
import { firePage } from '../pageHooks'
import { resizeWindow, WIDE } from '../shell'
import { DAMAGES, FAILURES, interceptCalls, type FailureName, type Fault } from './faults'
import { PATIENCE_MS, screenOf, type Screen } from './screen'

vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('../chartSurface'))

type Step = (screen: Screen) => unknown

export interface SweptCall {
  call: Match
  /** Tells two rows of one call apart. */
  name?: string
  /** Narrows the call down by its address or its body. */
  where?(url: URL, body: unknown): boolean
  /** Prepares the gateway and gives the query of the main page. */
  link?(): MainPageQuery | void
  /** Another page than the main one, opened with nobody signed in. */
  page?: Component
  /** One section by itself, which costs far less to draw than the main page. */
  section?(): VNode
  width?: number
  /** The steps before the call, while everything still works. */
  reach?: Step
  /** Makes the call. Without it the call belongs to the opening of the page. */
  act?: Step
  /** What is said after a failure: by default any error line or toast. */
  told?: RegExp | 'nothing'
  /** Makes the call again after a failure: by default a press on "重试" where there is one, else `act`. */
  again?: Step
  /** The app goes on without this call and does not repeat it, so each failure gets a screen of its own. */
  isOneOff?: boolean
  /** True only once the call has worked. */
  isDone(screen: Screen): unknown
  /** A text that must still stand in a field after a failure. */
  keeps?: string
  /** Replies that are no failure for this call, such as `{}` where nothing in the reply is read. */
  accepts?: FailureName[]
  /** Whether the reply is also played damaged. False where another row reads the same reply. */
  isDamaged?: boolean
  /** Any value may stand in the reply, and is shown as it came. */
  showsRawValues?: boolean
  /** The screen also waits for work on the gateway, and says so. */
  isComputing?: boolean
  /** The reply feeds a chart. In a section by itself only then, and only of a damaged reply, charts are drawn. */
  isCharted?: boolean
}

const RETRY = /^(重试|重新加载|重新读取)$/
const UNREADABLE =
  /undefined|NaN|\[object |"odd"|Invalid Date|Cannot (read|convert)|is not (a|iterable)|<html|[Rr]equest(:fail| failed| timed)/

const failuresOf = ({ accepts = [] }: SweptCall): [string, Fault][] =>
  Object.entries(FAILURES).filter(([name]) => !accepts.includes(name as FailureName))

/** A reply that may as well be null is not read, so nothing in it can be damaged. */
function oddRepliesOf({ accepts = [], isDamaged }: SweptCall): [string, Fault][] {
  if (isDamaged === false) return []
  if (accepts.includes('null') && !isDamaged) return [['null', FAILURES.null]]
  return [...Object.entries(DAMAGES), ...accepts.map((name): [string, Fault] => [name, FAILURES[name]])]
}

const loadMainPage = async () => (await import('@/pages-sub/next/index.vue')).default

async function pageOf({ page, section }: SweptCall): Promise<Component> {
  if (!section) return page ?? loadMainPage()
  const content = section()
  return defineComponent({ render: () => h('div', [content, h(AppDialogHost), h(AppSelectHost)]) })
}

/** Call it at the top of a test file or of a `describe`. The sample data cost each test a tenth of a second. */
export function useSweep(options: GatewayOptions = {}) {
  const { gateway, launch } = useNextRig({ sampleData: true, ...options })
  let page: VueWrapper | undefined

  afterEach(() => {
    page?.unmount()
    page = undefined
  })

  async function open(row: SweptCall, firstFault: Fault) {
    const query = row.link?.() ?? {}
    const line = interceptCalls(row.call, row.where)
    const uncaught: string[] = []
    if (!row.act) line.fault = firstFault

    // Popups open only beside something that has a place on the screen.
    Object.assign(installChartRig().box, { left: 0, top: 0 })
    await resizeWindow(row.width ?? WIDE)
    useSidebarCollapsed().value = false
    const next = launch()
    if (row.page) credentialProvider.current = null
    else useAuthStore().session = sessionFor(gateway)
    if (row.section) await next.initialize('1001')
    const stubs = { ChartCanvas: Boolean(row.section) && !(row.isCharted && 'damage' in firstFault) }
    const config = {
      errorHandler: (error: unknown) => void uncaught.push(String((error as Error).stack ?? error)),
      warnHandler: (warning: string) => void (warning.startsWith('Invalid prop') && uncaught.push(warning)),
    }
    page = mount(await pageOf(row), {
      attachTo: document.body,
      global: { plugins: [getActivePinia()!], config, stubs },
    })
    const screen = screenOf(page, () => line.underWay)
    firePage('load', query)
    firePage('show')
    await screen.settle()
    await row.reach?.(screen)
    await screen.settle()

    async function suffer(fault: Fault, step?: Step) {
      if (step) {
        platform.toasts.length = 0
        Object.assign(line, { fault, struck: 0 })
        await step(screen)
      }
      await until(() => line.struck > 0, PATIENCE_MS).catch(() => {
        throw new Error(`No call met ${JSON.stringify(fault)}, showing "${screen.text()}"`)
      })
      await screen.settle()
    }

    function expectSound(when: string) {
      const shown = [screen.text(), ...platform.toasts].join('\n')
      const said = row.showsRawValues ? shown.replace(/"odd"/g, '') : shown
      expect(uncaught, when).toEqual([])
      expect(new RegExp(`.{0,30}(${UNREADABLE.source}).{0,30}`).exec(said)?.[0], when).toBeUndefined()
    }

    return { screen, line, suffer, expectSound }
  }

  function expectFailureShown(row: SweptCall, screen: Screen, failure: string) {
    const when = `after ${failure}, showing "${screen.text()}"`
    if (row.told === 'nothing') expect(screen.messages(), when).toEqual([])
    else if (row.told) expect([screen.text(), ...platform.toasts].join('\n'), when).toMatch(row.told)
    else expect(screen.messages().join(), when).toMatch(/\p{Script=Han}/u)
    expect(Boolean(row.isDone(screen)), `done ${when}`).toBe(false)
    if (!row.isComputing) expect(screen.all('.loading, [aria-busy=true]').length, `busy ${when}`).toBe(0)
    if (row.keeps) expect(screen.typed(), when).toContain(row.keeps)
  }

  /** One screen suffers all failures in turn: each try is the way on from the failure before it. */
  async function sweepFailures(row: SweptCall) {
    const failures = failuresOf(row)
    const again: Step = row.again ?? (screen => (row.act && !screen.has(RETRY) ? row.act(screen) : screen.press(RETRY)))
    const { screen, line, suffer, expectSound } = await open(row, failures[0][1])

    for (const [index, [name, fault]] of failures.entries()) {
      await suffer(fault, index === 0 ? row.act : again)
      expectSound(name)
      await vi.waitFor(() => expectFailureShown(row, screen, name), { timeout: PATIENCE_MS, interval: 10 })
    }

    line.fault = undefined
    await again(screen)
    await vi.waitFor(() => expect(row.isDone(screen), screen.text()).toBeTruthy(), {
      timeout: PATIENCE_MS,
      interval: 10,
    })
    await screen.settle()
    expectSound('at last')
  }

  async function sweepOneFailure(row: SweptCall, name: string, fault: Fault) {
    const { screen, suffer, expectSound } = await open(row, fault)
    await suffer(fault, row.act)
    expectSound(name)
    await vi.waitFor(() => expectFailureShown(row, screen, name), { timeout: PATIENCE_MS, interval: 10 })
  }

  async function sweepDamage(row: SweptCall, name: string, fault: Fault) {
    const { suffer, expectSound } = await open(row, fault)
    await suffer(fault, row.act)
    expectSound(name)
  }

  function sweep(rows: SweptCall[]) {
    if (rows.some(row => !row.page && !row.section)) beforeAll(async () => void (await loadMainPage()), 300_000)
    for (const row of rows) {
      describe([row.call, row.name].filter(Boolean).join(', '), { timeout: 120_000 }, () => {
        if (row.isOneOff)
          it.each(failuresOf(row))('goes on after %s', (name, fault) => sweepOneFailure(row, name, fault))
        else it('has a way on from every failure', () => sweepFailures(row))
        it.each(oddRepliesOf(row))('stays readable with %s', (name, fault) => sweepDamage(row, name, fault))
      })
    }
  }

  return { gateway, sweep }
}
