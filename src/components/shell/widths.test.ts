import { platform, usePlatform } from '@test/support/fakePlatform'
import { PHONE, resizeWindow, useShellRig, WIDE } from '@test/support/shell'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { maxSidebarWidthFor, navigatorDividerRange, stackDividerRange } from './widths'

const SIDEBAR_WIDTH_KEY = 'mirt.sidebar_width_rem'
const rig = useShellRig()

it.each([
  [12, 200],
  [30, 480],
  ['20', 320],
  [11, 200],
  [31, 200],
  ['wide', 200],
])('reads a stored sidebar width of %j rem as %i px', (stored, width) => {
  platform.storage.set(SIDEBAR_WIDTH_KEY, stored)
  expect(rig.create().frame.sidebarWidth).toBe(width)
})

it('lets the sidebar give way to a narrower window and grow back, and stores what was asked for', async () => {
  expect([1000, 700, 536, 0].map(maxSidebarWidthFor)).toEqual([480, 364, 200, 480])

  const { frame } = rig.create()
  frame.resizeSidebar(472)
  await resizeWindow(760)
  frame.saveSidebarWidth()
  expect([frame.sidebarWidth, platform.storage.get(SIDEBAR_WIDTH_KEY)]).toEqual([424, 29.5])
  await resizeWindow(WIDE)
  expect(frame.sidebarWidth).toBe(472)
})

it.each([
  { window: WIDE, collapsed: false, expanded: false, section: 1056, workbench: 628, chat: 420, document: 410 },
  { window: WIDE, collapsed: true, expanded: false, section: 1192, workbench: 650, chat: 534, document: 432 },
  { window: WIDE, collapsed: false, expanded: true, section: 1056, workbench: 1256, chat: 1056, document: 1038 },
  { window: 1024, collapsed: false, expanded: false, section: 800, workbench: 475, chat: 317, document: 475 },
  { window: 768, collapsed: true, expanded: false, section: 680, workbench: 372, chat: 300, document: 372 },
  { window: 700, collapsed: false, expanded: true, section: 680, workbench: 560, chat: 680, document: 560 },
  { window: PHONE, collapsed: true, expanded: false, section: 370, workbench: 312, chat: 370, document: 312 },
])(
  'shares out $window px (rail: $collapsed, expanded: $expanded)',
  async ({ window, collapsed, expanded, ...widths }) => {
    const { frame, workbench, sizes } = await rig.open(window)
    frame.isCollapsed = collapsed
    workbench.isExpanded = expanded
    workbench.openWorkbench()
    expect({
      section: frame.sectionWidth,
      workbench: sizes.workbenchWidth,
      chat: sizes.chatWidth,
      document: sizes.documentWidth,
    }).toEqual(widths)
  },
)

it.each([
  [768, false, [true, false]],
  [768, true, [true, true]],
  [WIDE, false, [false, false]],
])('at %i px (rail: %s) the sidebar is a rail during and after the workbench: %j', async (width, isRail, expected) => {
  const { frame, workbench } = await rig.open(width)
  frame.isCollapsed = isRail
  const seen = []
  for (const step of [workbench.openWorkbench, workbench.closeWorkbench]) {
    step()
    await nextTick()
    // The flag on which charts and tables measure themselves again.
    seen.push(useSidebarCollapsed().value)
  }
  expect(seen).toEqual(expected)
})

it('keeps the ranges of the dividers within a small panel', () => {
  expect(navigatorDividerRange(300)).toMatchObject({ minimum: 134, maximum: 134 })
  expect(stackDividerRange(120, 80)).toEqual({ minimum: 90, maximum: 110, reset: 100 })
})

it('puts a stack divider between each two open panes', async () => {
  const { sizes } = await rig.open()
  const uppers = () => [sizes.stackDividers.factors?.upper, sizes.stackDividers.strategies?.upper]
  expect(uppers()).toEqual(['files', 'factors'])
  sizes.collapsePane('factors', true)
  expect(uppers()).toEqual([undefined, 'files'])
  sizes.collapsePane('files', true)
  expect(uppers()).toEqual([undefined, undefined])
})

it.each([
  ['android', true],
  ['web', false],
] as const)('folds the sidebar for the market on %s: %s', async (kind, isFolded) => {
  usePlatform(kind)
  const { frame, sections } = rig.create()
  await sections.navigateToPage('market')
  await nextTick()
  expect(frame.isCollapsed).toBe(isFolded)
})
