import path from 'node:path'
import { fileURLToPath } from 'node:url'

export const projectRoot = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..')

export const inProject = (...segments: string[]) => path.join(projectRoot, ...segments)

/** The scripts behind the installed commands. Run through Node, they need no shell on any system. */
export const scripts = {
  eslint: inProject('node_modules/eslint/bin/eslint.js'),
  prettier: inProject('node_modules/prettier/bin/prettier.cjs'),
  tsx: inProject('node_modules/tsx/dist/cli.mjs'),
  uni: inProject('node_modules/@dcloudio/vite-plugin-uni/bin/uni.js'),
  vitest: inProject('node_modules/vitest/vitest.mjs'),
  vueTsc: inProject('node_modules/vue-tsc/bin/vue-tsc.js'),
}
