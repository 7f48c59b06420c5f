/** What one tick costs the main thread on a phone-sized K-line chart with averages, volume and MACD. */
import { build } from 'esbuild'
import { chromium } from 'playwright-core'
import { dailyBars, roundToTick } from '../../gateway/prices/history'
import { findInstrument } from '../../gateway/prices/instruments'
import { findChromium } from '../chromium.mjs'
import { inProject } from '../project'
import { compareInTurn, report } from './measure'

const TICKS = 120

const instrument = findInstrument('600036.SH')!
/**
 * The newest bars, at most 160. `amount` goes on as `turnover`, and each day becomes the moment of
 * its midnight at +08:00.
 */
const bars = dailyBars(instrument, '', '2025-05-14')
  .slice(-160)
  .map(({ day, amount, ...prices }) => ({ ...prices, timestamp: Date.parse(`${day}T00:00+08:00`), turnover: amount }))
/**
 * Taken off the list, because each tick below adds its own version of this bar. With 160 bars, 159
 * stay the same from tick to tick.
 */
const today = bars.pop()!
const ticks = Array.from({ length: TICKS }, (_, tick) => {
  // The sine keeps the price within about 1% of today's close, up and down. High and low are
  // widened from today's own range, not from the tick before, so a tick can also narrow them
  // again.
  const close = roundToTick(today.close * (1 + 0.01 * Math.sin(tick)), instrument)
  const range = { high: Math.max(today.high, close), low: Math.min(today.low, close) }
  return [...bars, { ...today, ...range, close, volume: today.volume + 20_000 * tick }]
})

const { outputFiles } = await build({
  entryPoints: [inProject('tools/bench/marketTick/page.ts')],
  bundle: true,
  minify: true,
  write: false,
  alias: { '@': inProject('src') },
  define: { 'process.env.NODE_ENV': '"production"', 'process.env.UNI_PLATFORM': '"h5"', 'import.meta.env': '{}' },
  logLevel: 'error',
})

const browser = await chromium.launch({ executablePath: findChromium() })

/** Script, style, layout and paint, in processor time. */
async function costOfTick(name: string) {
  const page = await browser.newPage({ viewport: { width: 390, height: 520 }, deviceScaleFactor: 2 })
  await page.setContent('<body style="margin:0">')
  await page.addScriptTag({ content: outputFiles[0].text })
  // `void` makes the expression answer undefined, so that `evaluate` does not get the play
  // function itself as its result.
  await page.evaluate(`void (window.play = prepare('${name}', ${JSON.stringify(ticks)}))`)

  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
  async function busyMs() {
    const { metrics } = await devTools.send('Performance.getMetrics')
    // The metric is in seconds.
    return 1000 * metrics.find(metric => metric.name === 'TaskDuration')!.value
  }

  // Answers a number, which `compareInTurn` takes in place of its own clock, so waiting for frames
  // does not count. 240 ms more over 120 ticks make 2 ms a tick.
  return async () => {
    const before = await busyMs()
    await page.evaluate('play()')
    return ((await busyMs()) - before) / TICKS
  }
}

try {
  const [ours, reference] = await compareInTurn([await costOfTick('ours'), await costOfTick('reference')])
  report('A tick on the K-line chart, against lightweight-charts', ours, reference, 2.5)
} finally {
  await browser.close()
}
