/*
 * Inspects finished builds on disk without starting the app. Each check expects an empty list, so
 * a failure prints the offending entries themselves.
 */
import { existingBuild } from '@test/harness/builds'
import { expect, it } from 'vitest'
import { inspectWeixinBuild } from '../../tools/check/weixinBuild'

it('needs no file that is missing or lies in another sub-package', () => {
  expect(inspectWeixinBuild(existingBuild('weixin')).brokenReferences()).toEqual([])
})

// A component that no page uses yet is only in the kit build.
it.each(['weixin', 'weixin-kit'] as const)('has only styles that WeChat compiles in the build %s', name => {
  // Runs once for each build name, so a failure tells which build holds the refused style.
  expect(inspectWeixinBuild(existingBuild(name)).refusedStyles()).toEqual([])
})

it('lays slot content out as if it stood in the slot', () => {
  expect(inspectWeixinBuild(existingBuild('weixin')).strayWrappers()).toEqual([])
})
