/*
 * Computes the measures of the wide landing from the size of its room and the number of cards.
 * Each band is first laid out as a grid, then the height left over without any stagger decides how
 * far its cards may drop. The resulting band heights give the lowest and highest place for the
 * composer, and these choose the mode and the final positions. The functions are pure and lengths
 * are in px; wideRows turns the result into styles.
 */
import { positiveLength } from '@/platform/screen/window'
import { isResearchCardGroup, type LandingCardGroup } from './cardGroups'

/**
 * The row styles use this height and these gaps as well, so the computed band heights hold only
 * while both sides share them.
 */
export const CARD_HEIGHT = 96
export const ROW_GAP = 8
export const BAND_GAP = 12
const EDGE = 8
const HEADING_GAP = 28

interface LandingRoom {
  width: number
  height: number
  composerHeight?: number
  researchCount: number
  toolCount: number
}

/** Unlike in `clamp`, the lower bound wins when the bounds cross. */
const between = (low: number, value: number, high: number) => Math.max(low, Math.min(high, value))

function gridOf(count: number, width: number, padding: number, gap: number) {
  const cards = Math.max(0, Math.floor(count))
  if (cards === 0) return { columns: 0, rows: 0, cardWidth: 0 }
  const innerWidth = Math.max(1, width - 2 * padding)
  const smallestCard = width >= 560 ? 120 : 140
  // The last card in a line needs no gap after it, hence the gap added to the width. For 5 cards
  // at width 390, padding 12 and gap 8, (366 + 8) / (140 + 8) gives 2 columns, so 3 rows of cards
  // 179 wide.
  const columns = between(1, Math.floor((innerWidth + gap) / (smallestCard + gap)), cards)
  const cardWidth = between(1, (innerWidth - gap * (columns - 1)) / columns, 200)
  return { columns, rows: Math.ceil(cards / columns), cardWidth }
}

/**
 * Each row reserves the whole stagger, since a card may drop by all of it. One row with a stagger
 * of 90 takes 96 + 90 + 16 = 202.
 */
function bandHeight(rows: number, stagger: number): number {
  return rows === 0 ? 0 : rows * (CARD_HEIGHT + stagger) + ROW_GAP * (rows - 1) + 2 * EDGE
}

/** How far the cards of each band drop below one another where there is room for all of it. */
function fullStaggers(height: number, isLarge: boolean, widthScale: number) {
  return {
    research: widthScale * (isLarge ? between(56, 0.1 * height, 130) : between(32, 0.072 * height, 88)),
    tools: widthScale * (isLarge ? between(90, 0.16 * height, 220) : between(48, 0.12 * height, 120)),
  }
}

/**
 * A wide landing from top to bottom: research cards, heading, composer, tool cards. "bands" keeps the composer in the
 * middle, "carousel" moves it to make room, and "below" puts all cards into a scrolling area under it.
 */
export function computeLandingLayout(room: LandingRoom) {
  const width = positiveLength(room.width) ?? 390
  const height = positiveLength(room.height) ?? 600
  const givenComposer = Number.isFinite(room.composerHeight) ? Number(room.composerHeight) : 112
  // The composer takes at most half the height, but never less than 80, even where half the height
  // is smaller.
  const composerHeight = between(80, givenComposer, height / 2)
  const centredTop = (height - composerHeight) / 2

  const titleSize = between(20, 0.028 * width, 28.8)
  const descriptionSize = between(12.16, 0.0135 * width, 14.08)
  const headingHeight = Math.max(1.25 * titleSize + 5.6 + 1.45 * descriptionSize, 44)

  // The quarter leaves at least half of a very narrow width to the cards.
  const padding = Math.min(width / 4, between(12, 0.028 * width, 40))
  const gap = between(8, 0.012 * width, 16)
  const research = gridOf(room.researchCount, width, padding, gap)
  const tools = gridOf(room.toolCount, width, padding, gap)
  const toolsGap = between(14, 0.02 * height, 30)

  // Used twice: with no stagger to find the spare height, then with the chosen stagger to find the
  // limits. An empty band takes no room.
  const roomAbove = (stagger: number) =>
    EDGE + (research.rows > 0 ? bandHeight(research.rows, stagger) + 4 : 0) + headingHeight + HEADING_GAP
  const roomBelow = (stagger: number) => EDGE + (tools.rows > 0 ? toolsGap + bandHeight(tools.rows, stagger) : 0)

  const isLarge = width >= 1120 && height > 800
  const widthScale = Math.min(1, width / 760)
  const full = fullStaggers(height, isLarge, widthScale)
  const spare = height - roomAbove(0) - composerHeight - roomBelow(0)
  // At least 1, so that a landing without cards does not divide by zero.
  const demand = Math.max(1, research.rows * full.research + tools.rows * full.tools)
  // Both bands get the same share of their full stagger, and 4 px stay unspent. A spare height of
  // 100 against a demand of 115.2 gives 96 / 115.2, about 0.83. When even flat cards do not fit,
  // the share no longer depends on the height.
  const share = spare >= 0 ? between(0, (spare - 4) / demand, 1) : Math.min(0.6, widthScale)
  const researchStagger = full.research * share
  const toolsStagger = full.tools * share
  const researchRowHeight = bandHeight(research.rows, researchStagger)
  const toolsRowHeight = bandHeight(tools.rows, toolsStagger)

  // The composer must start no higher than leastTop to clear the heading and research cards, and
  // no lower than mostTop to leave room for the tools.
  const leastTop = roomAbove(researchStagger)
  const mostTop = height - composerHeight - roomBelow(toolsStagger)
  // A band without cards sets no limit on its side.
  const fitsCentred = (research.rows === 0 || centredTop >= leastTop) && (tools.rows === 0 || centredTop <= mostTop)
  const mode = width >= 1000 && fitsCentred ? 'bands' : mostTop >= leastTop ? 'carousel' : 'below'

  // Only the carousel leaves the centre, and no further than needed: with limits 246.432 and 282,
  // a centre of 244 becomes 246.432.
  const composerTop = mode === 'carousel' ? between(leastTop, centredTop, mostTop) : centredTop
  const composerBottom = composerTop + composerHeight
  const freeHeadingTop = composerTop - HEADING_GAP - headingHeight
  const headingTop = Math.max(EDGE, freeHeadingTop)
  const belowTop = composerBottom + EDGE

  return {
    width,
    height,
    mode,
    composerHeight,
    composerTop,
    headingTop,
    headingHeight,
    // With a hair to spare: the carousel may leave the heading exactly its room.
    headingVisible: freeHeadingTop >= EDGE - 1e-6,
    titleSize,
    descriptionSize,
    gap,
    padding,
    researchWidth: research.cardWidth,
    toolsWidth: tools.cardWidth,
    researchStagger,
    toolsStagger,
    researchRowHeight,
    toolsRowHeight,
    researchTop: Math.max(EDGE, headingTop - 4 - researchRowHeight),
    toolsTop: composerBottom + toolsGap - 4,
    belowTop,
    belowHeight: Math.max(0, height - belowTop - EDGE),
    belowContentHeight: researchRowHeight + toolsRowHeight + (research.rows > 0 && tools.rows > 0 ? BAND_GAP : 0),
    tiltScale: isLarge ? 1 : between(0.2, width / 1900, 0.4),
  }
}

export type LandingLayout = ReturnType<typeof computeLandingLayout>

/** The landing and the chat, which lays its composer over it, both ask here. */
export function landingLayoutOf(
  groups: readonly LandingCardGroup[],
  size: Pick<LandingRoom, 'width' | 'height' | 'composerHeight'>,
): LandingLayout {
  // Every group that is not research counts as a tool, the same split that wideRows makes; the two
  // must agree or the grid is sized for the wrong number of cards.
  const researchCount = groups.filter(isResearchCardGroup).length
  return computeLandingLayout({ ...size, researchCount, toolCount: groups.length - researchCount })
}
