import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Plugin } from 'vite'
import { inProject } from '../project'

/** Up to the last "node_modules/<name>" of a module's file. */
const PACKAGE_FOLDER = /^.*\/node_modules\/(?:@[^/]+\/)?[^/]+/
/** Inside the framework's ready-made scripts, where no module tells of them. */
const READY_MADE: Record<string, string[]> = {
  h5: ['vue'],
  'mp-weixin': ['vue'],
  app: ['vue', '@dcloudio/uni-app-plus'],
}
/** Those of pictures and fonts. */
const OWN_NOTICES = 'src/static/licenses'

const textsIn = (folder: string, names = /./) =>
  existsSync(folder)
    ? readdirSync(folder)
        .filter(name => names.test(name))
        .map(name => readFileSync(path.join(folder, name), 'utf8').trim())
    : []

/** The notices that a package asks to be passed on, under its name and version. */
function noticeOf(folder: string) {
  const { name, version } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'))
  const texts = [...textsIn(folder, /^(licen[cs]e|notice)(\.txt)?$/i), ...textsIn(path.join(folder, 'licenses'))]
  if (texts.length === 0) throw new Error(`${name} has no licence notice to ship.`)
  return { name: `${name} ${version}`, text: texts.join('\n\n') }
}

/** Libraries under one text, as most of those with the Apache licence are, share it. */
function joinNotices(notices: { name: string; text: string }[]): string {
  const names = new Map<string, Set<string>>()
  for (const { name, text } of notices) names.set(text, (names.get(text) ?? new Set()).add(name))
  return [...names]
    .map(([text, libraries]) => `${[...libraries].join(', ')}\n\n${text}\n`)
    .join(`\n${'-'.repeat(80)}\n\n`)
}

/** Ships the licence notices of the libraries that a build has really taken in. */
export function libraryNotices(): Plugin {
  return {
    name: 'library-notices',
    generateBundle: {
      // Before the scripts are sorted into packages, which hides what they are made of.
      order: 'pre',
      handler(_options, bundle) {
        const modules = Object.values(bundle).flatMap(file => (file.type === 'chunk' ? Object.keys(file.modules) : []))
        const folders = new Set(modules.flatMap(id => PACKAGE_FOLDER.exec(id.replace(/\0/g, '')) ?? []))
        if (folders.size === 0) return
        for (const name of READY_MADE[process.env.UNI_PLATFORM!]) folders.add(inProject('node_modules', name))

        const notices = joinNotices([...folders].map(noticeOf).sort((a, b) => (a.name < b.name ? -1 : 1)))
        if (process.env.UNI_PLATFORM !== 'mp-weixin') {
          return void this.emitFile({ type: 'asset', fileName: 'static/licenses/libraries.txt', source: notices })
        }
        // WeChat leaves text files out of the package that it uploads.
        const source = JSON.stringify([notices, ...textsIn(inProject(OWN_NOTICES))], null, 2)
        this.emitFile({ type: 'asset', fileName: 'static/licenses/notices.json', source })
      },
    },
  }
}
