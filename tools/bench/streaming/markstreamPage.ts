/*
 * Bundles a small Vue page around markstream-vue once, when the module is loaded, and serves it to
 * the browser from memory. The page offers a global `append`, through which the returned function
 * adds each piece of text.
 */
import { basename } from 'node:path'
import { build } from 'esbuild'
import type { Page } from 'playwright-core'
import { TEST_ORIGIN } from '../../../test/harness/builds'
import { inProject } from '../../project'

/** A column as wide as the chat's, which follows its end as the chat does. */
const PAGE = `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="stdin.css">
<div id="answer" style="width:820px;height:760px;overflow:auto"></div><script type="module" src="stdin.js"></script>`

/**
 * The doubled backslashes leave `\n` for the script itself to read. `append` waits for Vue before
 * it scrolls, or the height would lack the new text.
 */
const SCRIPT = `
import { createApp, h, nextTick, ref } from 'vue'
import MarkdownRender from 'markstream-vue'
import 'markstream-vue/index.css'
const content = ref('开始\\n\\n')
const column = document.getElementById('answer')
createApp(() => h(MarkdownRender, { content: content.value, renderCodeBlocksAsPre: true, smoothStreaming: false })).mount(column)
window.append = async text => {
  content.value += text
  await nextTick()
  column.scrollTop = column.scrollHeight
}`

const { outputFiles } = await build({
  stdin: { contents: SCRIPT, resolveDir: inProject('') },
  bundle: true,
  minify: true,
  write: false,
  outdir: 'markstream',
  // Without splitting its code blocks silently vanish.
  format: 'esm',
  splitting: true,
  external: ['katex*', 'mermaid', '@antv/infographic', '@terrastruct/d2', 'stream-diffs*', 'vue-i18n'],
  define: { 'process.env.NODE_ENV': '"production"' },
  logLevel: 'error',
})

/** Shows markstream-vue in the page and answers the function that appends text to it. */
export async function showMarkstream(page: Page) {
  await page.route(`${TEST_ORIGIN}/markstream/*`, route => {
    const name = basename(route.request().url())
    // The bundle's files, split chunks included, are found by name. Any other name, such as
    // `index.html`, gets the page.
    const body = outputFiles.find(file => basename(file.path) === name)?.text ?? PAGE
    const type = name.endsWith('.js') ? 'javascript' : name.split('.').pop()
    return route.fulfill({ contentType: `text/${type}`, body })
  })
  await page.goto(`${TEST_ORIGIN}/markstream/index.html`)
  await page.getByText('开始').waitFor()
  // `evaluate` waits for the promise of `append`, so a step is over only after the scrolling.
  return (text: string) => page.evaluate(`append(${JSON.stringify(text)})`)
}
