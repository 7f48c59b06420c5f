import { existsSync } from 'node:fs'
import path from 'node:path'
import { inProject } from '../../tools/project'

/** Test builds call this host; each harness routes it to a gateway of its own, so test files can run side by side. */
export const TEST_HOST = 'mirt.localhost'
export const TEST_ORIGIN = `http://${TEST_HOST}`

export const MAIN_ROUTE = 'pages-sub/next/index'
export const SIGN_IN_ROUTE = 'pages-sub/login/account'

/** The page that shows the UI kit. Only the kit builds have it. */
export const KIT_ROUTE = 'pages-sub/kit/KitPage'
/** Every kind of chart, on a page of its own so that the kit's page stays light. */
export const CHARTS_ROUTE = 'pages-sub/kit/ChartsPage'

export const TEST_BUILDS = ['web', 'weixin', 'native', 'web-kit', 'weixin-kit', 'native-kit', 'web-empty'] as const

export type TestBuild = (typeof TEST_BUILDS)[number]

export function buildDirectory(name: TestBuild) {
  return path.resolve(process.env.MIRT_BUILD_DIR ?? inProject('dist/test'), name)
}

export function existingBuild(name: TestBuild) {
  const directory = buildDirectory(name)
  if (!existsSync(directory)) throw new Error(`${directory} is missing. Build it: npm run build:test -- ${name}`)
  return directory
}
