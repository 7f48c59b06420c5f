/*
 * Builds a tiny mini-program in a temporary folder, with a main package and the sub-packages a and
 * b, and checks what the inspection reports about its references, styles and sizes.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { inspectWeixinBuild } from './weixinBuild'

it('finds missing files, reaches into another sub-package and styles that WeChat refuses', () => {
  const root = mkdtempSync(path.join(tmpdir(), 'mirt-weixin-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const files = {
    'app.json': '{"subPackages":[{"root":"a"},{"root":"b"}]}',
    'app.js': '',
    'app.wxss': '.card{color:red}',
    'a/index.js': 'require("../app.js");require("../b/index.js")',
    'a/index.json': '{"usingComponents":{"card":"./Card"}}',
    'b/index.js': '12345',
    'b/index.wxss': '*{color:red}',
  }
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(root, file)), { recursive: true })
    writeFileSync(path.join(root, file), text)
  }

  const build = inspectWeixinBuild(root)
  // The require of ../app.js passes because any package may use the main one. b/index.js exists
  // but lies in another sub-package, while a/Card.js does not exist at all.
  expect(build.brokenReferences()).toEqual([
    'a/index.js cannot reach ../b/index.js',
    'a/index.json cannot reach ./Card',
  ])
  expect(build.refusedStyles()).toEqual([expect.stringContaining('b/index.wxss')])
  // 5 bytes of script and 12 of style.
  expect(build.packageSizes().get('b')).toBe(17)
})
