/*
 * Makes the builds that tests run against, each with its own output folder and with settings that
 * point to the test origin. A plain recipe builds the project in place. A variant is assembled in
 * a temporary folder, where its recipe writes the source before the same build runs there.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buildDirectory, CHARTS_ROUTE, KIT_ROUTE, TEST_ORIGIN, type TestBuild } from '../../test/harness/builds'
import { inProject } from '../project'
import { build, settingsForGateway, type Platform } from './compile'

interface Recipe {
  platform: Platform
  /** Fills the source folder of a variant. Variants are built from a copy, so nothing of them can reach a release. */
  writeSource?: (directory: string) => void
}

const RECIPES: Record<TestBuild, Recipe> = {
  web: { platform: 'web' },
  weixin: { platform: 'weixin' },
  native: { platform: 'app' },
  'web-kit': { platform: 'web', writeSource: writeAppWithKitPage },
  'weixin-kit': { platform: 'weixin', writeSource: writeAppWithKitPage },
  'native-kit': { platform: 'app', writeSource: writeAppWithKitPage },
  'web-empty': { platform: 'web', writeSource: writeEmptyApp },
}

/**
 * What a variant's build takes from the project besides its source. `src` is left out because each
 * `writeSource` makes that folder itself.
 */
const PROJECT_FILES = [
  '.env',
  'index.html',
  'package.json',
  'tsconfig.json',
  'vite.config.ts',
  'tools/build',
  'tools/project.ts',
]

export async function buildForTests(name: TestBuild) {
  const { platform, writeSource } = RECIPES[name]
  const options = { outDir: buildDirectory(name), env: settingsForGateway(TEST_ORIGIN) }
  if (!writeSource) return build(platform, options)

  const copy = mkdtempSync(path.join(tmpdir(), `mirt-${name}-`))
  try {
    for (const file of PROJECT_FILES) cpSync(inProject(file), path.join(copy, file), { recursive: true })
    // Linking spares a copy of all dependencies. The "junction" type matters only on Windows,
    // where it needs no special rights.
    symlinkSync(inProject('node_modules'), path.join(copy, 'node_modules'), 'junction')
    writeSource(path.join(copy, 'src'))
    // Without `await` here, `finally` would delete the copy while the build is still reading it.
    return await build(platform, { ...options, cwd: copy })
  } finally {
    rmSync(copy, { recursive: true, force: true })
  }
}

function writeAppWithKitPage(directory: string) {
  const root = path.posix.dirname(KIT_ROUTE)
  cpSync(inProject('src'), directory, { recursive: true })
  cpSync(inProject('test/kit'), path.join(directory, root), { recursive: true })

  const pagesFile = path.join(directory, 'pages.json')
  const pages = JSON.parse(readFileSync(pagesFile, 'utf8'))
  const style = { navigationStyle: 'custom', navigationBarTitleText: 'Kit' }
  // Only the last part of each route is kept, since `root` supplies the folder. Both routes must
  // therefore lie in the folder of `KIT_ROUTE`.
  const kitPages = [KIT_ROUTE, CHARTS_ROUTE].map(route => ({ path: path.posix.basename(route), style }))
  pages.subPackages.push({ root, pages: kitPages })
  writeFileSync(pagesFile, JSON.stringify(pages))
}

/** What the framework costs by itself, built with our settings: the yardstick for the size of the sign-in path. */
function writeEmptyApp(directory: string) {
  // Fails if the folder exists, so this relies on a fresh copy.
  mkdirSync(directory)
  cpSync(inProject('src/manifest.json'), path.join(directory, 'manifest.json'))
  cpSync(inProject('test/harness/emptyApp'), directory, { recursive: true })
}
