/** Prints the table of sizes and fails above a limit. It needs the test builds "web", "web-empty" and "weixin". */
import { existingBuild } from '../../test/harness/builds'
import { openWeb, type WebApp, type WebOptions } from '../../test/harness/web'
import { inspectWeixinBuild } from './weixinBuild'

const SIGN_IN_TIMES_EMPTY_PAGE = 3
const WEIXIN_PACKAGE_BYTES = 2 * 1024 * 1024

interface Row {
  name: string
  bytes: number
  limit?: number
}

/** The JavaScript that a browser really fetches, from the first address until `isReady` is done. */
async function scriptBytes(options: WebOptions, isReady?: (app: WebApp) => Promise<void>) {
  const app = await openWeb(options)
  try {
    await isReady?.(app)
    return await app.page.evaluate(() =>
      (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
        .filter(resource => resource.name.endsWith('.js'))
        .reduce((sum, resource) => sum + resource.decodedBodySize, 0),
    )
  } finally {
    await app.close()
  }
}

async function typeIntoSignInForm(app: WebApp) {
  await app.waitForRoute('pages-sub/login/account')
  await app.page.locator('input').first().fill('138')
}

const isOverLimit = ({ bytes, limit = Infinity }: Row) => bytes > limit
const kilobytes = (bytes?: number) => (bytes === undefined ? '' : `${Math.round(bytes / 1024)} KB`)
const line = (name: string, size: string, limit: string) => name.padEnd(44) + size.padStart(9) + limit.padStart(10)

const [emptyPage, signIn] = await Promise.all([
  scriptBytes({ build: 'web-empty' }),
  scriptBytes({}, typeIntoSignInForm),
])
const packages = inspectWeixinBuild(existingBuild('weixin')).packageSizes()
const rows: Row[] = [
  { name: 'Web JavaScript, empty page', bytes: emptyPage },
  { name: 'Web JavaScript, until the sign-in form', bytes: signIn, limit: SIGN_IN_TIMES_EMPTY_PAGE * emptyPage },
  ...[...packages].map(([name, bytes]) => ({ name: `Mini-program, ${name}`, bytes, limit: WEIXIN_PACKAGE_BYTES })),
]

console.log(line('', 'size', 'limit'))
for (const row of rows) {
  console.log(line(row.name, kilobytes(row.bytes), kilobytes(row.limit)) + (isOverLimit(row) ? '  TOO BIG' : ''))
}
process.exitCode = rows.some(isOverLimit) ? 1 : 0
