/*
 * Turns card groups into labelled rows with inline styles. phoneRows makes a single row from fixed
 * drops, while wideRows makes a research and a tool row from a layout computed beforehand. Both
 * leave out rows without cards.
 */
import { isResearchCardGroup, type LandingCardGroup } from './cardGroups'
import { BAND_GAP, CARD_HEIGHT, ROW_GAP, type LandingLayout } from './landingLayout'

type Style = Record<string, string>

interface LandingRow {
  label: string
  style: Style
  cards: { group: LandingCardGroup; style: Style }[]
}

/** The cards lie scattered: each drops by its share of the band's stagger, on phones by so many px. */
const ResearchDrops = [0.94, 0.14, 0.35, 0.72, 0, 0.64]
/**
 * Keep the shares between 0 and 1: the band height reserves one full stagger for each row.
 */
const ToolDrops = [0, 0.78, 1, 0.56, 0.18]
const PhoneDrops = [8, 24, 16, 0, 4, 20, 12, 2, 8]

const px = (length: number) => `${length}px`
const hasCards = (row: LandingRow) => row.cards.length > 0

export function phoneRows(groups: LandingCardGroup[]): LandingRow[] {
  // Heights cycle through 96, 100 and 104 px and drops through nine values, so the card at index
  // 10 is 100 px high and drops 24 px.
  const cards = groups.map((group, index) => ({
    group,
    style: { height: px(CARD_HEIGHT + (index % 3) * 4), marginTop: px(PhoneDrops[index % PhoneDrops.length]) },
  }))
  return [{ label: '示例', style: {}, cards }].filter(hasCards)
}

/**
 * The layout must come from the same groups, as its widths and row heights depend on their number.
 */
export function wideRows(groups: LandingCardGroup[], layout: LandingLayout): LandingRow[] {
  const isBelow = layout.mode === 'below'
  const landingGroupStyle = (top: number, height: number) => ({
    top: px(top),
    height: px(height),
    gap: `${ROW_GAP}px ${layout.gap}px`,
    // A hair less, so that rounding never pushes the last card of a full line into the next.
    padding: `8px ${layout.padding - 0.5}px`,
  })
  // Cards beyond the end of the drops list do not drop. With a stagger of 90 the first research
  // card drops 0.94 * 90 = 84.6 px.
  const placed = (held: LandingCardGroup[], width: number, drops: number[], stagger: number) =>
    held.map((group, index) => ({
      group,
      style: { width: px(width), height: px(CARD_HEIGHT), marginTop: px((drops[index] ?? 0) * stagger) },
    }))

  const research = groups.filter(isResearchCardGroup)
  const tools = groups.filter(group => !isResearchCardGroup(group))
  // In "below" the tops count from the start of the card area: a research row 202 high puts the
  // tools at 214, and without research they start at 0.
  const toolsTopBelow = research.length > 0 ? layout.researchRowHeight + BAND_GAP : 0
  return [
    {
      label: '研究示例',
      style: landingGroupStyle(isBelow ? 0 : layout.researchTop, layout.researchRowHeight),
      cards: placed(research, layout.researchWidth, ResearchDrops, layout.researchStagger),
    },
    {
      label: '工具示例',
      style: landingGroupStyle(isBelow ? toolsTopBelow : layout.toolsTop, layout.toolsRowHeight),
      cards: placed(tools, layout.toolsWidth, ToolDrops, layout.toolsStagger),
    },
  ].filter(hasCards)
}
