/*
 * Checks that CSS colour texts become `rgb()` or `rgba()` texts, that unreadable ones become an
 * empty text, and that theme tokens and chart palettes carry the converted values.
 */
import { describe, expect, it } from 'vitest'
import { chartPalette } from './chartPalette'
import { cssColorToRgb, oklchToRgb } from './cssColor'
import { themeTokens } from './themeTokens'

describe('cssColorToRgb', () => {
  // Alpha 80 in hex is 128 / 255 = 0.501961. Channels are clamped and rounded: 300 becomes 255, -5
  // becomes 0 and 12.5 becomes 13. 50% is 127.5 and so 128, `none` is 0, and an alpha of 7 is
  // capped at 1, which leaves plain `rgb()`.
  it.each([
    ['#abc', 'rgb(170, 187, 204)'],
    ['#ABC0', 'rgba(170, 187, 204, 0)'],
    ['#11223380', 'rgba(17, 34, 51, 0.501961)'],
    [' Transparent ', 'rgba(0, 0, 0, 0)'],
    ['rgba(10, 20, 30, 0.5)', 'rgba(10, 20, 30, 0.5)'],
    ['RGB(10 20 30 / 50%)', 'rgba(10, 20, 30, 0.5)'],
    ['rgb(300, -5, 12.5)', 'rgb(255, 0, 13)'],
    ['rgba(50% none 1e1px / 7)', 'rgb(128, 0, 10)'],
    ['oklch(1 0 0 / 10%)', 'rgba(255, 255, 255, 0.1)'],
  ])('reads %s as %s', (text, expected) => {
    expect(cssColorToRgb(text)).toBe(expected)
  })

  // A malformed text is refused as a whole, never read in part. 1e999 overflows to infinity and is
  // refused too.
  it.each([
    '',
    'red',
    '#12345',
    'rgb(1, 2)',
    'rgb(1 2 3 4)',
    'rgb(1 2 3 /)',
    'rgb(1e999 0 0)',
    'rgba(1, 2, 3, 0.5 / 0.5)',
    'hsl(0 0% 0%)',
    'oklch(.5 .1)',
    'oklch(.5 .1 red)',
    'oklch(.5 .1 0 / 1 / 1)',
  ])('cannot read "%s"', text => {
    expect(cssColorToRgb(text)).toBe('')
  })

  it('takes a hue in any unit', () => {
    const teal = oklchToRgb('oklch(.6 .1 180)')
    for (const hue of ['180deg', '.5turn', '200grad', '3.14159265rad']) {
      // All four hues are half a turn. A chroma of 25% equals .1, because 100% stands for 0.4 in
      // `oklch()`.
      expect(oklchToRgb(`oklch(60% 25% ${hue})`)).toBe(teal)
    }
    expect(oklchToRgb('oklch(.6 .1 none)')).toBe(oklchToRgb('oklch(.6 .1 0)'))
    // Without this check a converter that ignored the hue would pass the lines above.
    expect(oklchToRgb('oklch(.6 .1 0)')).not.toBe(teal)
  })
})

describe('theme colours', () => {
  it.each([
    ['foreground', 'rgb(10, 10, 10)', 'rgb(250, 250, 250)'],
    ['mutedForeground', 'rgb(115, 115, 115)', 'rgb(161, 161, 161)'],
    ['card', 'rgb(255, 255, 255)', 'rgb(23, 23, 23)'],
    ['border', 'rgb(229, 229, 229)', 'rgba(255, 255, 255, 0.1)'],
    ['primary', 'rgb(23, 23, 23)', 'rgb(229, 229, 229)'],
    ['primaryForeground', 'rgb(250, 250, 250)', 'rgb(23, 23, 23)'],
    ['destructive', 'rgb(228, 0, 22)', 'rgb(255, 101, 104)'],
  ] as const)('converts %s exactly', (token, light, dark) => {
    expect([themeTokens('light')[token], themeTokens('dark')[token]]).toEqual([light, dark])
  })

  it('gives charts the axes and tooltips of their theme', () => {
    expect(chartPalette('light').tooltipSurface).toBe('rgb(255, 255, 255)')
    // `up` comes from the chart's own colours, the other four from the theme's tokens, so both
    // sources are covered.
    expect(chartPalette('dark')).toMatchObject({
      up: '#ff8fa2',
      axisLabel: 'rgb(161, 161, 161)',
      axisLine: 'rgba(255, 255, 255, 0.1)',
      tooltipSurface: 'rgb(23, 23, 23)',
      tooltipText: 'rgb(250, 250, 250)',
    })
  })
})
