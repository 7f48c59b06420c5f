/** The share poster. All measures are pixels from its top left corner. */
import type { ColorTheme } from '@/components/colors/themeTokens'
import type { Pen } from '@/platform/pictures/pen'
import { ResearchKinds } from '../../kinds'
import { fillRoundRect } from './canvasShapes'
import { drawCanvasText, wrapCanvasText } from './canvasText'
import { drawShareChart } from './drawChart'
import { drawShareFooter } from './drawFooter'
import type { ShareMetricTile, SharePosterModel } from './posterModel'
import { posterPalette, type SharePosterPalette } from './posterPalette'

/**
 * The coordinates in the drawing functions are fixed for this size, so changing it means moving
 * them too.
 */
export const PosterSize = { width: 840, height: 950 }

const HEADING_WIDTH = 748
const TILE_GAP = 8

/**
 * The palette names two colours exactly like the tones, which allows the direct lookup; other
 * tones take the plain text colour.
 */
function toneColor({ tone }: ShareMetricTile, palette: SharePosterPalette): string {
  return tone === 'positive' || tone === 'negative' ? palette[tone] : palette.text
}

function drawBrand(pen: Pen, kindName: string, palette: SharePosterPalette): void {
  fillRoundRect(pen, [44, 34, 38, 38], 10, palette.accent)
  drawCanvasText(pen, 'M', 63, 42, { size: 19, color: palette.card, align: 'center', maxWidth: 20 })
  drawCanvasText(pen, 'MIRT', 94, 34, { size: 16, color: palette.text, maxWidth: 132 })
  drawCanvasText(pen, 'VELMORA', 95, 54, { size: 8, color: palette.muted, maxWidth: 132 })
  fillRoundRect(pen, [690, 39, 108, 27], 14, palette.cardAlt, palette.border)
  drawCanvasText(pen, kindName, 744, 45, { size: 10, color: palette.accent, align: 'center', maxWidth: 90 })
}

function drawHeading(pen: Pen, title: string, context: string, palette: SharePosterPalette): void {
  function drawLines(text: string, top: number, lineHeight: number, size: number, color: string): number {
    const lines = wrapCanvasText(pen, text, size, HEADING_WIDTH, 2)
    lines.forEach((line, row) =>
      drawCanvasText(pen, line, 44, top + row * lineHeight, { size, color, maxWidth: HEADING_WIDTH }),
    )
    return lines.length
  }
  const titleLineCount = drawLines(title, 82, 31, 27, palette.text)
  // A second title line starts at 113, so the context moves from 127 to 144. Its own second line
  // then starts at 162, above the chart card at 182.
  drawLines(context, titleLineCount > 1 ? 144 : 127, 18, 17, palette.muted)
}

function drawPrimaryTiles(pen: Pen, tiles: ShareMetricTile[], palette: SharePosterPalette): void {
  // Four tiles are (760 - 24) / 4 = 184 pixels wide and start at 40, 232, 424 and 616. With no
  // tiles the division gives infinity, but then nothing is drawn with it.
  const width = (760 - TILE_GAP * (tiles.length - 1)) / tiles.length
  const maxWidth = width - 24
  tiles.forEach((tile, index) => {
    const x = 40 + index * (width + TILE_GAP)
    fillRoundRect(pen, [x, 548, width, 82], 9, palette.card, palette.border)
    drawCanvasText(pen, tile.label, x + 12, 559, { size: 13, color: palette.muted, maxWidth })
    drawCanvasText(pen, tile.value, x + 12, 589, { size: 23, color: toneColor(tile, palette), maxWidth })
  })
}

function drawSecondaryTiles(pen: Pen, tiles: ShareMetricTile[], palette: SharePosterPalette): void {
  const width = 376
  // The value takes at most 165 pixels from the right, so it starts at 199 or later, past the
  // label, which ends by 196.
  const valueStyle = { size: 16, align: 'right', baseline: 'middle', maxWidth: 0.44 * width } as const
  tiles.forEach((tile, index) => {
    const x = 40 + (index % 2) * (width + TILE_GAP)
    // Tiles fill two columns row by row: index 3 lands at x 424, y 686. Six tiles end at 770; a
    // fourth row would run into the footer card at 782.
    const y = 642 + 44 * Math.floor(index / 2)
    fillRoundRect(pen, [x, y, width, 40], 8, palette.card, palette.border)
    drawCanvasText(pen, tile.label, x + 11, y + 5, { size: 12, color: palette.text, maxWidth: 185 })
    // drawCanvasText skips the empty text of a tile without a note.
    drawCanvasText(pen, tile.note ?? '', x + 11, y + 23, { size: 10, color: palette.muted, maxWidth: 190 })
    drawCanvasText(pen, tile.value, x + width - 11, y + 20, { ...valueStyle, color: toneColor(tile, palette) })
  })
}

/**
 * Paints from back to front, as a fill covers what lies beneath: first the ground, then the outer
 * card, then the sections. An empty title falls back to the name of the kind followed by 结果.
 */
export function drawSharePoster(pen: Pen, model: SharePosterModel, url: string, theme: ColorTheme): void {
  const palette = posterPalette(theme)
  const kindName = ResearchKinds[model.kind].runTitle
  pen.clearRect(0, 0, PosterSize.width, PosterSize.height)
  pen.setFillStyle(palette.background)
  pen.fillRect(0, 0, PosterSize.width, PosterSize.height)
  fillRoundRect(pen, [24, 22, 792, 912], 18, palette.card, palette.border)

  drawBrand(pen, kindName, palette)
  drawHeading(pen, model.title || `${kindName}结果`, model.context, palette)
  drawShareChart(pen, model, palette)
  drawPrimaryTiles(pen, model.primary, palette)
  drawSecondaryTiles(pen, model.secondary, palette)
  drawShareFooter(pen, model.kind, url, palette)
}
