/** Prints the table of sizes and fails above a limit. It needs the test builds "web", "web-empty" and "weixin". */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { gzipSync } from 'node:zlib'
import { existingBuild, SIGN_IN_ROUTE } from '../../test/harness/builds'
import { openWeb, type WebApp, type WebOptions } from '../../test/harness/web'
import { inspectWeixinBuild } from './weixinBuild'

/**
 * A factor, not a size: if the empty page takes 100 KB, the sign-in form may take 300 KB.
 */
const SIGN_IN_TIMES_EMPTY_PAGE = 3
const CHAT_GZIPPED_BYTES = 300 * 1024
/** A tenth under the platform's limit. */
const WEIXIN_PACKAGE_BYTES = 1800 * 1024
/** What gives the charting library and the other sections away in a script. */
const NOT_FOR_THE_CHAT =
  /_echarts_instance_|name:"Next(Research|Files|Schedules|Profile|SimulationPage|Market|WorkbenchNavigator|WorkbenchSandbox)"/g

interface Row {
  name: string
  bytes: number
  /**
   * A row without a limit is shown but cannot fail the check.
   */
  limit?: number
}

/** The JavaScript that a browser really fetches, from the first address until `isReady` is done. */
async function loadedScripts(options: WebOptions, isReady?: (app: WebApp) => Promise<void>) {
  // Opening comes before `try`, so `finally` has an app to close even when `isReady` fails.
  const app = await openWeb(options)
  try {
    await isReady?.(app)
    const addresses = await app.page.evaluate(() => performance.getEntriesByType('resource').map(entry => entry.name))
    // The query is dropped and the set removes repeats, so a script requested twice counts once.
    const files = new Set(addresses.map(address => new URL(address).pathname).filter(file => file.endsWith('.js')))
    return [...files].map(file => ({
      file,
      code: readFileSync(path.join(existingBuild(options.build ?? 'web'), file)),
    }))
  } finally {
    await app.close()
  }
}

/**
 * `pack` is applied to each file by itself, so the gzipped total is the sum of separately
 * compressed files.
 */
const totalBytes = (scripts: { code: Buffer }[], pack = (code: Buffer) => code) =>
  scripts.reduce((sum, { code }) => sum + pack(code).length, 0)

async function typeIntoChat(app: WebApp) {
  // Filling waits until the field can be edited, so the scripts needed up to that point have been
  // requested.
  await app.page.locator('textarea').first().fill('你好')
}

async function typeIntoSignInForm(app: WebApp) {
  await app.waitForRoute(SIGN_IN_ROUTE)
  await app.page.locator('input').first().fill('138')
}

const isOverLimit = ({ bytes, limit = Infinity }: Row) => bytes > limit
/**
 * Rounding is for display only: 307,300 bytes print as 300 KB beside a limit of 300 KB and are
 * still marked as too big.
 */
const kilobytes = (bytes?: number) => (bytes === undefined ? '' : `${Math.round(bytes / 1024)} KB`)
const line = (name: string, size: string, limit: string) => name.padEnd(44) + size.padStart(9) + limit.padStart(10)

/**
 * The chat keeps its files instead of a sum, because they are gzipped for the table and searched
 * for marks further down.
 */
const [emptyPage, signIn, chat] = await Promise.all([
  loadedScripts({ build: 'web-empty' }).then(totalBytes),
  loadedScripts({}, typeIntoSignInForm).then(totalBytes),
  loadedScripts({ signedIn: true }, typeIntoChat),
])
const packages = inspectWeixinBuild(existingBuild('weixin')).packageSizes()
const rows: Row[] = [
  { name: 'Web JavaScript, empty page', bytes: emptyPage },
  { name: 'Web JavaScript, until the sign-in form', bytes: signIn, limit: SIGN_IN_TIMES_EMPTY_PAGE * emptyPage },
  { name: 'Web JavaScript, until the chat, gzipped', bytes: totalBytes(chat, gzipSync), limit: CHAT_GZIPPED_BYTES },
  ...[...packages].map(([name, bytes]) => ({ name: `Mini-program, ${name}`, bytes, limit: WEIXIN_PACKAGE_BYTES })),
]

console.log(line('', 'size', 'limit'))
for (const row of rows) {
  console.log(line(row.name, kilobytes(row.bytes), kilobytes(row.limit)) + (isOverLimit(row) ? '  TOO BIG' : ''))
}
/**
 * With the `g` flag `match` returns every full match, or null when there is none, hence the empty
 * list.
 */
const tooEarly = chat.flatMap(({ code }) => String(code).match(NOT_FOR_THE_CHAT) ?? [])
for (const mark of tooEarly) console.log(`Loaded with the chat, not on first use: ${mark}`)
// Set only after everything is printed, so a failure still shows the whole table. A single mark
// fails the check even when all sizes fit.
process.exitCode = rows.some(isOverLimit) || tooEarly.length > 0 ? 1 : 0
