/*
 * Checks how log replies become sorted lists and how two lists are joined. The join cases start
 * from a list with the keys 120 down to 71 and add one page to it, older or newer.
 */
import { expect, it } from 'vitest'
import { readLogPage, withNewestPage, withOlderPage, type LogList } from './logEntries'

/**
 * Ids count down from `newest`, so pageFrom(120) runs from 120 to 71 with cursor '71'. All entries
 * share one time, which leaves the order to the keys.
 */
function pageFrom(newest: number, count = 50, usedCursor = '') {
  const items = Array.from({ length: count }, (_, at) => ({ id: newest - at, exhibitTime: '2025-03-06 10:00:00' }))
  return readLogPage({ items }, usedCursor)
}

const span = ({ entries, cursor }: LogList) => [entries[0].key, entries[entries.length - 1].key, entries.length, cursor]

it('reads levels and texts, and puts entries without a time last', () => {
  const items = [
    { level: ' Risk ', content: '无时间' },
    { id: 1, level: 3, insertTime: '2025-03-06 09:00:00', runInfo: '', message: '不读' },
    { id: 2, level: 40, createdAt: '2025-03-06 10:00:00', message: '失败' },
  ]
  const { entries } = readLogPage({ items }, '')
  // Level 3 has no code and falls back to INFO. The empty runInfo still wins over the message.
  expect(entries.map(({ level, message }) => `${level} ${message}`)).toEqual(['ERROR 失败', 'INFO ', 'WARN 无时间'])
})

// 130 to 81 overlaps the list, so the two merge into 60 entries and the older cursor '71' stays.
// 200 to 151 does not touch it, and lines between may be missing.
it.each([
  ['an older page follows', withOlderPage, pageFrom(70, 50, '71'), ['120', '21', 100, '21']],
  ['a short page is the last', withOlderPage, pageFrom(70, 10, '71'), ['120', '61', 60, '']],
  ['a repeated cursor is the last', withOlderPage, pageFrom(120, 50, '71'), ['120', '71', 50, '']],
  ['new lines go on top', withNewestPage, pageFrom(130), ['130', '71', 60, '71']],
  ['a page that leaves a gap replaces the list', withNewestPage, pageFrom(200), ['200', '151', 50, '151']],
])('%s', (_, join, page, expected) => expect(span(join(pageFrom(120), page))).toEqual(expected))
