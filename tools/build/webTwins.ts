import { existsSync } from 'node:fs'
import type { Plugin } from 'vite'

/** In the web build `X.h5.vue` or `x.h5.ts`, where it exists, stands in for `X.vue` or `x.ts`. */
export function webTwins(): Plugin {
  return {
    name: 'web-twins',
    enforce: 'pre',
    apply: () => process.env.UNI_PLATFORM === 'h5',

    // The framework's own "@/" alias resolves to a file at once, past every plugin. A plain alias lets us have a say.
    config: {
      order: 'post',
      handler: () => ({ resolve: { alias: [{ find: /^@\//, replacement: `${process.env.UNI_INPUT_DIR}/` }] } }),
    },

    async resolveId(source, importer, options) {
      if (!importer || importer.includes('node_modules')) return null
      const plain = await this.resolve(source, importer, { ...options, skipSelf: true })
      if (!plain) return null

      const twin = plain.id.replace(/\.(vue|ts)$/, '.h5.$1')
      // A twin may build on its plain file; it must not be handed itself.
      const isAskedByTwin = importer.split('?')[0] === twin
      return twin !== plain.id && !isAskedByTwin && existsSync(twin) ? twin : plain
    },
  }
}
