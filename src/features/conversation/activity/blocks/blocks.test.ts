/*
 * Checks how one block of a run becomes what the activity view shows: its label, the size and
 * notes of its shell, its file link, the answers to its questions and the results of its task. The
 * cases build blocks by hand and compare returned values, so nothing is mounted. The expected
 * strings are the exact wording, so a change of wording has to be made here as well.
 */
import { expect, it } from 'vitest'
import { aTool } from '@test/support/turns'
import type { TimelineBlock } from '@/services/api/records/runs'
import { answerRowsOf, fileOf, shellOf, statusNote } from './blockDetails'
import { runBlockLabel } from './blockLabels'
import { researchResultOf, taskFilesOf, taskPercentOf } from './taskDetails'

// The tool name "constructor" is also an inherited property of plain objects, so a label table
// read without an own-property check would find a function there.
it.each<[TimelineBlock, string]>([
  [aTool('read', 'running'), '正在读取文件'],
  [aTool('edit', 'failed'), '失败编辑文件'],
  [aTool('write', 'observed'), '调用完成'],
  [aTool('plot'), 'plot'],
  [aTool('constructor', 'interrupted'), '已中断'],
  [aTool('bash', 'suspended', { command: 'ls' }), '已挂起 ls'],
  [aTool('mirt_web_fetch', 'completed', { kind: 'fetch', error: 'unavailable' }), '网页读取服务暂不可用，请稍后重试。'],
  [aTool('ask', 'running', { kind: 'user_input', status: 'stale' }), '选择已过期'],
  [{ id: 'k', kind: 'compaction', status: 'interrupted' }, '压缩已中断'],
])('labels a block (%#)', (block, label) => expect(runBlockLabel(block)).toBe(label))

it('sizes a shell by its lines', () => {
  const shell = (output?: string, command?: string) =>
    shellOf(aTool('bash', 'completed', { command, output, exitCode: 0 }))
  expect(shell('a\nb\nc', 'ls')).toMatchObject({ heightPx: 104, footer: '已完成 · 退出码 0' })
  // A thousand line breaks are expected at 340, far less than in proportion to the three lines at
  // 104.
  expect(shell('\n'.repeat(1000)).heightPx).toBe(340)
  expect(shell()).toMatchObject({ heightPx: 66, command: '未保存命令详情', emptyNote: '无文本输出' })
})

it('links only files of the workspace', () => {
  const fileAt = (path: string) => fileOf(aTool('read', 'completed', { path }))
  expect(fileAt('/home/mirt/workspace/a/b.md')?.reference).toEqual({ kind: 'file', path: 'a/b.md', name: 'b.md' })
  expect(fileAt('/etc/x')).toMatchObject({ name: 'x', reference: undefined })
})

it('tells what the user answered', () => {
  const options = ['甲', '乙'].map(label => ({ id: label, label }))
  const questions = [{ id: 'a', header: '池', question: '选哪个？', options }, { question: '还有吗？' }]
  // The labels follow the order of the answer, not of the options; the unknown id 无 is dropped and
  // the custom text comes last. The second question has no id, so its index 1 is its key.
  const answers = { a: { selected_option_ids: ['乙', '无', '甲'], custom_text: '丙' }, 1: { skipped: true } }
  expect(answerRowsOf(aTool('ask', 'completed', { kind: 'user_input', questions, answers }))).toEqual([
    { id: 'a', question: '池 · 选哪个？', answer: '乙、甲、丙' },
    { id: '1', question: '还有吗？', answer: '已跳过' },
  ])
})

it('reads a task, leaving out what is malformed', () => {
  const task = {
    status: 'succeeded',
    progress: { percent: 120 },
    resource: { kind: 'strategy', id: 'short' },
    reference: { kind: 'strategy-backtest', id: 'AB'.repeat(12) },
    files: [{ path: 'a/b.csv' }, { path: '/home/mirt/workspace/a/b.csv', title: '重复' }, { path: '../c' }],
  }
  const block: TimelineBlock = { id: 'task', kind: 'task', task, duration_ms: 1500 }
  expect(researchResultOf(block)).toEqual({ kind: 'strategy_backtest', id: 'ab'.repeat(12) })
  expect(taskFilesOf(block).map(file => file.label)).toEqual(['b.csv'])
  expect(taskPercentOf(block)).toBeUndefined()
  expect(statusNote(block)).toBe('已完成 · 1.50 秒')
})
