import path from 'node:path'
import { build } from 'esbuild'
import type { Plugin } from 'vite'

/** Puts src/platform/input/nativeView.ts into the page that every web view of the native app loads. */
export function nativeView(): Plugin {
  return {
    name: 'native-view',
    enforce: 'post',
    apply: () => process.env.UNI_PLATFORM === 'app',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        // The framework builds its own settings apart from the app.
        if (!bundle['app-service.js']) return
        const page = bundle['__uniappview.html']
        if (page?.type !== 'asset')
          return this.error('The framework no longer makes the page of its views as expected.')
        const { outputFiles } = await build({
          entryPoints: [path.join(process.env.UNI_INPUT_DIR!, 'platform/input/nativeView.ts')],
          bundle: true,
          minify: true,
          write: false,
          target: 'es2018',
        })
        page.source = String(page.source).replace('</head>', () => `<script>${outputFiles[0].text}</script></head>`)
      },
    },
  }
}
