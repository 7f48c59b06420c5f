import { posix as path } from 'node:path'

/** Built files of the mini-program: text by path. */
export type Files = Map<string, string>

interface AppJson {
  pages: string[]
  subPackages?: { root: string; pages: string[] }[]
}

/** A package is named by the prefix of its files. */
const MAIN_PACKAGE = ''
const SORTED_EXTENSIONS = /\.(js|json|wxml|wxss|wxs)$/
const QUOTED_PATH = /(["'])(\.{0,2}\/[^"'\n]+)\1/g

export const isSortable = (file: string) => SORTED_EXTENSIONS.test(file)

/** The files of one component share a name and move together. */
const unitOf = (file: string) => file.replace(SORTED_EXTENSIONS, '')

const resolveFrom = (file: string, reference: string) => path.resolve('/', path.dirname(file), reference).slice(1)

/**
 * Moves every file that only one sub-package uses into that sub-package and corrects the references to it.
 * The main package keeps what several packages use, what `keepInMain` names, and all that those need.
 */
export function sortIntoPackages(files: Files, keepInMain: string[] = []): Files {
  const packages = choosePackages(files, keepInMain)

  function placeOf(file: string) {
    const prefix = packages.get(unitOf(file)) ?? MAIN_PACKAGE
    return file.startsWith(prefix) ? file : prefix + file
  }

  function correctReferences(file: string, text: string) {
    return text.replace(QUOTED_PATH, (quoted, quote: string, reference: string) => {
      const target = resolveFrom(file, reference)
      // In scripts, a text that merely looks like a path must stay as it is.
      const isFileReference = packages.has(unitOf(target)) || file.endsWith('.json')
      if (reference.startsWith('/') || !isFileReference) return quoted

      const relative = path.relative(path.dirname(placeOf(file)), placeOf(target))
      return quote + (relative.startsWith('.') ? relative : `./${relative}`) + quote
    })
  }

  return new Map([...files].map(([file, text]) => [placeOf(file), correctReferences(file, text)]))
}

function choosePackages(files: Files, keepInMain: string[]) {
  const needs = referencesByUnit(files)
  const pages = packagesOfPages(JSON.parse(files.get('app.json')!))
  const packages = new Map<string, string>()

  function claim(unit: string, claimant: string) {
    const before = packages.get(unit)
    const after = before === undefined || before === claimant ? claimant : MAIN_PACKAGE
    if (before === after || !needs.has(unit)) return
    packages.set(unit, after)
    for (const needed of needs.get(unit)!) {
      // The address of a page is a link to it, not a use of its files.
      if (!pages.has(needed)) claim(needed, after)
    }
  }

  for (const [page, prefix] of pages) claim(page, prefix)
  for (const unit of needs.keys()) {
    if (!packages.has(unit) || keepInMain.some(folder => unit.startsWith(folder))) claim(unit, MAIN_PACKAGE)
  }
  return packages
}

function referencesByUnit(files: Files) {
  const needs = new Map<string, string[]>()
  for (const [file, text] of files) {
    const references = [...text.matchAll(QUOTED_PATH)].map(match => unitOf(resolveFrom(file, match[2])))
    needs.set(unitOf(file), [...(needs.get(unitOf(file)) ?? []), ...references])
  }
  return needs
}

function packagesOfPages(app: AppJson) {
  const pages = new Map(app.pages.map(page => [page, MAIN_PACKAGE]))
  for (const { root, pages: subPages } of app.subPackages ?? []) {
    for (const page of subPages) pages.set(`${root}/${page}`, `${root}/`)
  }
  return pages
}
