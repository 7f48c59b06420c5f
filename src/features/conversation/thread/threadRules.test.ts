/*
 * These tests pin down the small pure rules behind the thread: where rail markers sit and how wide
 * they grow, how Markdown and whole turns shrink to preview text, how turn ids become element ids,
 * and when a connection problem is worth a notice. Each calls its function directly and compares
 * exact values, so no component is mounted.
 */
import { expect, it } from 'vitest'
import { aRun, aText, aTurn, anImage } from '@test/support/turns'
import type { RunRecord } from '@/services/api/records/runs'
import { buildTurnView } from '../turns/views/turnView'
import { barWidth, markerOffset, markerStep } from './navigator/railGeometry'
import { plainPreviewText, turnPreview } from './navigator/turnPreview'
import { turnElementId } from './scroll/useThreadScroll'
import { connectionNoticeFor } from './useLiveConnection'

it('places markers at most 12 px apart around the middle, and swells them near the previewed one', () => {
  // Two markers at the full step of 12 lie 6 px on either side of the middle, here 94 and 106
  // around 100.
  expect([0, 1].map(index => 100 + markerOffset(index, 2, markerStep(2, 200)))).toEqual([94, 106])
  // Fifty markers do not fit at 12 px, so the step shrinks to 4.
  expect(markerStep(50, 228)).toBe(4)
  expect([undefined, 0, 12, -24].map(distance => barWidth(distance).toFixed(1))).toEqual([
    '8.0',
    '26.0',
    '22.0',
    '14.6',
  ])
})

it.each([
  ['## Title\n- item\n1. **bold** `code`', 'Title item bold code'],
  ['[a\\]b](https://x) ![alt](y.png)', 'a]b alt'],
  ['预期收益 3~5%，PE<20 且 ROE>15%，a_b * 2 * 3', '预期收益 3~5%，PE<20 且 ROE>15%，a_b * 2 * 3'],
  ['[年报](https://x.cn/a_(2024).pdf)和![图](b(1).png)', '年报和图'],
  ['***ST康美** ~~旧~~\n\n|a|b|\n|---|---|\n|1|2|\n\n```py\nx_y_z\n```', '*ST康美 旧 a b 1 2 x_y_z'],
  ['<SCRIPT a>\nevil</script><b>text</b>', 'text'],
])('previews %j as plain text', (text, preview) => expect(plainPreviewText(text)).toBe(preview))

it.each<[RunRecord, string, string]>([
  [{ status: 'failed' }, '最终回答', '本轮已停止，暂无最终答复'],
  [{ timeline: [anImage('a'), anImage('b')] }, '最终回答', '图片预览 · 2 张'],
  [{ final_summary: { text: '小结', source: 'model' } }, '最终答复（模型整理）', '小结'],
  [
    { inherited_partial: true, message_boundaries: false, timeline: [aText('答')] },
    '继承上下文',
    '只读继承上下文，暂无完整答复',
  ],
])('previews a turn (%#)', (run, answerLabel, answer) => {
  expect(turnPreview(buildTurnView(aTurn(aRun(run))))).toMatchObject({ question: '暂无问题正文', answerLabel, answer })
})

// Characters outside the plain set become their hex code between underscores: the colon gives _3a_
// and 运 gives _8fd0_.
it('makes an element id of any turn id', () => expect(turnElementId('live:运-1')).toBe('next-turn-live_3a__8fd0_-1'))

// The last row stays silent even in the error state, because a sign-in failure is filtered out
// first.
it.each([
  ['实时服务暂不可用', 'reconnecting', '实时服务暂不可用，当前进度尚未同步。'],
  ['连接中断', 'error', '实时进度暂不可用，请重试连接。'],
  ['连接中断', 'reconnecting', ''],
  ['Unauthorized', 'error', ''],
] as const)('tells of "%s" while %s', (error, state, notice) => expect(connectionNoticeFor(error, state)).toBe(notice))
