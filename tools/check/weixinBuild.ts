import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { inProject } from '../project'

export function weixinStyleCompiler() {
  const compiler = inProject('node_modules/miniprogram-compiler/bin', STYLE_COMPILERS[process.platform])
  // The package ships it without the right to run it.
  chmodSync(compiler, 0o755)
  return compiler
}

const MAIN_PACKAGE = 'main package'
const STYLE_COMPILERS: Record<string, string> = { darwin: 'mac/wcsc', win32: 'windows/wcsc.exe', linux: 'linux/wcsc' }

/**
 * An error of the style compiler, or a rule for a tag that is no element of WeChat's: the compiler turns one for the
 * nodes of a rich text into "wx-hr", which matches nothing.
 */
const STYLE_FAULT = /ERR: .*|\bwx-(?!(?:view|text|image|scroll-view)\b)[\w-]+/

/** What WeChat would refuse in a built mini-program, found without its developer tool. */
export function inspectWeixinBuild(root: string) {
  const read = (file: string) => readFileSync(path.join(root, file), 'utf8')
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter(file => statSync(path.join(root, file)).isFile())
    .map(file => file.replaceAll(path.sep, '/'))
  const subPackages: { root: string }[] = JSON.parse(read('app.json')).subPackages
  const packageOf = (file: string) => subPackages.find(sub => file.startsWith(`${sub.root}/`))?.root ?? MAIN_PACKAGE

  function packageSizes() {
    const sizes = new Map([[MAIN_PACKAGE, 0]])
    for (const file of files) {
      sizes.set(packageOf(file), (sizes.get(packageOf(file)) ?? 0) + statSync(path.join(root, file)).size)
    }
    return sizes
  }

  function referencesIn(file: string): string[] {
    if (file.endsWith('.json')) return Object.values(JSON.parse(read(file)).usingComponents ?? {})
    if (file.endsWith('.js')) return [...read(file).matchAll(/\brequire\("(\.[^"]+)"\)/g)].map(match => match[1])
    return []
  }

  /** A file may use its own package and the main one. */
  function brokenReferences() {
    return files.flatMap(file => {
      const isBroken = (reference: string) => {
        const target = path.posix.resolve('/', path.posix.dirname(file), reference).slice(1)
        const script = target.endsWith('.js') ? target : `${target}.js`
        return !existsSync(path.join(root, script)) || ![MAIN_PACKAGE, packageOf(file)].includes(packageOf(script))
      }
      return referencesIn(file)
        .filter(isBroken)
        .map(reference => `${file} cannot reach ${reference}`)
    })
  }

  /** Every style sheet goes through the official compiler, which knows less CSS than any browser. */
  function refusedStyles() {
    const compiler = weixinStyleCompiler()
    return files
      .filter(file => file.endsWith('.wxss'))
      .flatMap(file => {
        const { error, stdout, stderr } = spawnSync(compiler, ['-lc', `./${file}`], { cwd: root, maxBuffer: 2 ** 26 })
        const complaint = error?.message ?? STYLE_FAULT.exec(`${stdout}${stderr}`)?.[0]
        return complaint ? [`${file}: ${complaint}`] : []
      })
  }

  /** Views that the framework put around slot content and that still take part in the layout. */
  function strayWrappers() {
    return files
      .filter(file => file.endsWith('.wxml'))
      .flatMap(file => (read(file).match(/<view\b[^>]* slot=[^>]*>/g) ?? []).map(tag => `${file}: ${tag}`))
      .filter(found => !/ (class|style)=/.test(found))
  }

  return { packageSizes, brokenReferences, refusedStyles, strayWrappers }
}
