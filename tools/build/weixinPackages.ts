import type { Plugin, Rollup } from 'vite'
import { isSortable, sortIntoPackages, type Files } from './packageSorting'

/**
 * Folders that stay in the main package, with all that they need, although only "pages-sub/next" uses them: it could
 * not hold everything. The main package delays the first start, so name no more than the size check demands.
 */
const KEEP_IN_MAIN = ['common/', 'features/research/charts/', 'features/research/export/', 'components/editor/']

/**
 * Left alone, the framework puts all shared source into the mini-program's main package, which may hold 2 MB and
 * must be downloaded before anything shows. This plugin sorts the built files by who uses them.
 */
export function weixinPackages(): Plugin {
  // In watch mode only changed assets arrive, and only changed files should be written.
  const assets: Files = new Map()
  const written: Files = new Map()

  return {
    name: 'weixin-packages',
    enforce: 'post',
    apply: () => process.env.UNI_PLATFORM === 'mp-weixin',

    configResolved(config) {
      splitVendorFile(config.build.rollupOptions.output as Rollup.OutputOptions)
    },

    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const scripts: Files = new Map()
        for (const [name, file] of Object.entries(bundle)) {
          if (!isSortable(name)) continue
          if (file.type === 'chunk') scripts.set(name, file.code)
          else assets.set(name, String(file.source))
          delete bundle[name]
        }

        for (const [fileName, source] of sortIntoPackages(new Map([...assets, ...scripts]), KEEP_IN_MAIN)) {
          if (written.get(fileName) === source) continue
          written.set(fileName, source)
          this.emitFile({ type: 'asset', fileName, source })
        }
      },
    },
  }
}

/** The vendor file runs at every start. With a file of its own, a library can move to the package that uses it. */
function splitVendorFile(output: Rollup.OutputOptions) {
  const frameworkChoice = output.manualChunks as Rollup.GetManualChunk
  output.manualChunks = (id, api) => {
    const chunk = frameworkChoice(id, api)
    const library = /.*node_modules\/(?!@dcloudio|@?vue\/)@?(.+?)\//.exec(id)?.[1]
    return chunk === 'common/vendor' && library ? `common/${library}` : chunk
  }
}
