import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { weixinStyleCompiler } from '../../../tools/check/weixinBuild'
import { SAFE_AREA_INSETS, WIDTH } from '../weixinHost/phone'

const DESIGN_WIDTH_RPX = 750

/**
 * The build's style sheets as plain CSS, through WeChat's own compiler. WeChat promises no order: app.wxss comes first
 * here, then children before their parents.
 */
export function compileStyles(root: string, routes: string[]) {
  const folder = mkdtempSync(path.join(tmpdir(), 'mirt-styles-'))
  try {
    const sheets = styleSheetsOf(root, routes).map(file => readFileSync(file, 'utf8'))
    writeFileSync(path.join(folder, 'all.wxss'), sheets.join('\n'))
    const css = execFileSync(weixinStyleCompiler(), ['all.wxss'], {
      cwd: folder,
      encoding: 'utf8',
      maxBuffer: 2 ** 26,
    })
    return (
      css
        .replaceAll('%%HERESUFFIX%%', '')
        // On a phone the fields are native views: nothing in the page ever has the focus.
        .replace(/:focus(-within|-visible)?/g, ':not(*)')
        .replace(/%%\?(-?[\d.]+)rpx\?%%/g, (_, size) => `${Math.floor((size * WIDTH) / DESIGN_WIDTH_RPX)}px`)
        .replace(
          /env\(safe-area-inset-(\w+)[^)]*\)/g,
          (_, side: keyof typeof SAFE_AREA_INSETS) => `${SAFE_AREA_INSETS[side]}px`,
        )
    )
  } finally {
    rmSync(folder, { recursive: true })
  }
}

function styleSheetsOf(root: string, routes: string[]) {
  const seen = new Set<string>()
  const files = ['app']
  function visit(file: string) {
    if (seen.has(file)) return
    seen.add(file)
    const {
      component,
      styleIsolation,
      usingComponents = {},
    } = JSON.parse(readFileSync(path.join(root, `${file}.json`), 'utf8'))
    // Any other isolation would need class prefixes.
    if (component && styleIsolation !== 'shared') throw new Error(`${file} must share its styles.`)
    for (const used of Object.values<string>(usingComponents)) {
      visit(path.posix.resolve('/', path.posix.dirname(file), used).slice(1))
    }
    files.push(file)
  }
  routes.forEach(visit)
  return files.map(file => path.join(root, `${file}.wxss`)).filter(existsSync)
}
