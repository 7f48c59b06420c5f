/*
 * Calls the plugin's bundle hook directly, without Vite, and looks at the one file that it emits.
 * The bundle is made up, but its module ids point into the real `node_modules`, so the notices are
 * those of the installed packages.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { inProject } from '../project'
import { libraryNotices } from './libraryNotices'

afterEach(() => void vi.unstubAllEnvs())

function shippedBy(platform: string, ...modules: string[]) {
  vi.stubEnv('UNI_PLATFORM', platform)
  const emitFile = vi.fn()
  const { generateBundle } = libraryNotices() as unknown as {
    generateBundle: { handler(options: object, bundle: object): void }
  }
  // Ids as Rollup's CommonJS plugin writes them, with a null character before and a query after
  // the path. The hook has to find the package folder in spite of both.
  const files = modules.map(module => [`\0${inProject('node_modules', module)}?commonjs`, {}])
  generateBundle.handler.call({ emitFile }, {}, { 'app.js': { type: 'chunk', modules: Object.fromEntries(files) } })
  return emitFile.mock.calls[0][0] as { fileName: string; source: string }
}

it('ships the notices of what a build has taken in, and of the Vue inside the framework', () => {
  // The second module lies inside the folder of echarts, yet must count as tslib.
  const { fileName, source } = shippedBy('h5', 'echarts/lib/echarts.js', 'echarts/node_modules/tslib/tslib.js')
  expect(fileName).toBe('static/licenses/libraries.txt')
  expect(source.match(/^\S+ \d+\.\d+\.\d+$/gm)).toEqual([
    expect.stringMatching('^echarts '),
    expect.stringMatching('^tslib '),
    expect.stringMatching('^vue '),
  ])
  expect(source).toMatch(/Apache ECharts\nCopyright[^]*Mike Bostock[^]*\(Evan\) You/)
})

it('ships all notices in a file that WeChat takes', () => {
  const { fileName, source } = shippedBy('mp-weixin', 'pinia/dist/pinia.mjs')
  expect(fileName).toMatch(/\.json$/)
  expect(JSON.parse(source).join()).toMatch(/Eduardo San Martin Morote[^]*Lucide/)
})
