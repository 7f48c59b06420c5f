/*
 * Checks that colours reach the canvas in a form it can read, that rich text becomes escaped HTML,
 * and that theming leaves the light option as it was.
 */
import { expect, it } from 'vitest'
import { chartPalette } from '@/components/colors/chartPalette'
import { applyChartTheme } from './chartTheme'
import { canvasSafeColor } from './colors'
import { richSegment } from './richText'
import { attachCanvasTooltip, richTextToHtml, type CanvasTooltipFormatter } from './tooltip'

// The HSL cases cover a dropped alpha and a negative hue: -120 wraps round to 240, a blue. Forms
// that cannot be parsed come back unchanged.
it.each([
  ['#E06A82f2', 'rgba(224,106,130,0.9490196078431372)'],
  ['hsl(0, 100%, 50%)', '#ff0000'],
  ['HSL(210deg 60% 58% / 0.5)', '#5494d4'],
  ['hsl(-120, 100%, 25%)', '#000080'],
  ['oklch(1 0 0)', 'rgb(255, 255, 255)'],
  ...['#E06A82', 'transparent', 'hsla(0, 0%, 0%, 1)', 'hsl(red)', 'oklch(x)'].map(color => [color, color]),
])('gives the canvas %s as %s', (color, safe) => {
  expect(canvasSafeColor(color)).toBe(safe)
})

it('turns rich text into HTML that no text or colour can break out of', () => {
  // The label's grey gives way to the ink that `TooltipInks` holds for that name. The value's
  // colour fails the pattern for colours, so #171717 takes its place.
  const styles = { label: { color: '#737373', width: 112 }, value: { color: '"><img>', fontWeight: 600 } }
  expect(richTextToHtml(`{label|收益}${richSegment('value', '<i>{x|\r\n}')}\na<b`, styles)).toBe(
    '<div style="line-height:20px">' +
      '<span style="color:var(--muted-foreground);font-weight:400;font-size:12px;display:inline-block;width:112px;">收益</span>' +
      '<span style="color:#171717;font-weight:600;font-size:12px;">&lt;i&gt;｛x| ｝</span></div>' +
      '<div style="line-height:20px">a&lt;b</div>',
  )
})

it('recolours a light option for the dark theme without touching it', () => {
  // `dot` has no entry among the recoloured names and must stay empty.
  const formatter = attachCanvasTooltip(() => '#737373 #ededed', String, { name: { color: '#171717' }, dot: {} })
  const light = { tooltip: { formatter }, xAxis: { axisLabel: { fontSize: 9 } }, yAxis: {} }
  const { axisLabel, axisLine, tooltipText } = chartPalette('dark')

  const dark = applyChartTheme(light, 'dark')
  const recolored = (dark.tooltip as { formatter: CanvasTooltipFormatter }).formatter
  expect(recolored.canvasHtml?.([])).toBe(`${axisLabel} ${axisLine}`)
  expect(recolored.canvasRich).toEqual({ name: { color: tooltipText }, dot: {} })
  expect(dark.xAxis).toMatchObject({ axisLabel: { fontSize: 9, color: axisLabel } })
  // The theme's colour must not have been written into the style record that the light formatter
  // still uses.
  expect(formatter.canvasRich?.name.color).toBe('#171717')
})
