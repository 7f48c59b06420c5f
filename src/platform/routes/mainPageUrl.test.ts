import { expect, it } from 'vitest'
import { nextPageUrl } from './mainPageUrl'

it.each([
  [undefined, undefined, 'section=chat'],
  ['chat', { session_id: 'a:b' }, 'section=chat&session_id=a%3Ab'],
  ['market', { market: 'SH', symbol: '600519.SH', other: 'x' }, 'section=market&symbol=600519.SH&market=SH'],
  ['admin', { factor_id: 'a b', run_id: 7, tuning_id: '' }, 'section=chat'],
  ['files', { run_id: 'r'.repeat(160), version_id: 'v'.repeat(161) }, `section=files&run_id=${'r'.repeat(160)}`],
])('builds the address of section %s from valid ids only', (section, ids, query) => {
  expect(nextPageUrl(section, ids)).toBe(`/pages-sub/next/index?${query}`)
})
