import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { SampleFile } from '@test/harness/weixinHost/files'
import { useWeixinFiles } from '@test/support/fakeFiles'
import { platform } from '@test/support/fakePlatform'
import { lendCredential, useGateway } from '@test/support/gateway'
import { runLogoutHooks } from '@/stores/auth/logoutHooks'
import { createUploadStore } from './uploadStore'
import { statusLine } from './uploadWording'

const gateway = useGateway({ sampleData: false })
const [LIMITS, CREATE, PUT, STATUS, CANCEL] = [
  'GET workspace/uploads/limits',
  'POST workspace/uploads',
  'PUT workspace/uploads/:id/content',
  'GET workspace/uploads/upload-1',
  'DELETE workspace/uploads/:id',
]
const REFUSAL = { code: 'upload_type', message: '不支持此类型' }
const aFile = (name = 'a.txt', content = 'abc'): SampleFile => ({ name, content })
const records = () => gateway.workspace.uploads(1001).map(record => record.status)

let device: ReturnType<typeof useWeixinFiles>

beforeEach(() => {
  device = useWeixinFiles()
  lendCredential(gateway)
})

function open({ referenceCount = 0, isShown = (): boolean => true } = {}) {
  const ready: string[] = []
  const store = createUploadStore('new', {
    isShown,
    referenceCount: () => referenceCount,
    onReady: receipt => ready.push(receipt.reference.path),
  })
  const id = (index = 0) => store.rows.value[index].requestId
  return {
    ...store,
    ready,
    id,
    statuses: () => store.rows.value.map(row => row.status),
    shown: () => store.rows.value.map(row => `${row.status} ${statusLine(row)}`),
    pick: (...files: SampleFile[]) => (device.picks.push(files), store.choose()),
    pickAgain: (file = aFile()) => (device.picks.push([file]), store.reselect(id())),
  }
}

function refuseCancelWhileSaving(): void {
  gateway.workspace.setUploadStatus('upload-1', 'saving')
  gateway.faults.answer(CANCEL, 409)
}

/** A row whose record exists and whose content has not arrived. */
async function withFailedRow(options?: Parameters<typeof open>[0]) {
  const store = open(options)
  gateway.faults.answer(PUT, 500)
  await store.pick(aFile())
  expect(store.shown()).toEqual(['failed 文件尚未上传，请重试或重新选择。'])
  return store
}

describe('uploading', () => {
  it("tells a closed chooser in the user's words", async () => {
    await expect(open().choose()).rejects.toThrow('已取消选择文件')
  })

  it('sends files one after another, and reports each once though a reply is lost', async () => {
    const store = open()
    const first = gateway.faults.hold(PUT)
    gateway.faults.loseReply(PUT)
    const picking = store.pick(aFile('a.txt'), aFile('b.txt'), aFile('c.txt'))
    await first.arrived
    await store.check()
    expect([store.statuses(), records()]).toEqual([['uploading', 'pending', 'pending'], ['ready']])
    first.release()
    await picking
    await store.check()
    expect(store.ready).toEqual(['uploads/a.txt', 'uploads/b.txt', 'uploads/c.txt'])
    expect([gateway.requests(PUT).length, platform.storage.size]).toEqual([3, 0])
  })

  it('takes further files while one is being sent', async () => {
    const store = open()
    const first = gateway.faults.hold(PUT)
    const picks = [store.pick(aFile('a.txt'))]
    await first.arrived
    picks.push(store.pick(aFile('b.txt')))
    await vi.waitFor(() => expect(store.statuses()).toEqual(['uploading', 'pending']))
    first.release()
    await Promise.all(picks)
    expect(store.ready).toEqual(['uploads/a.txt', 'uploads/b.txt'])
  })

  it('has a row as soon as a file is picked, so that the message waits for it', async () => {
    const store = open()
    const limits = { max_file_bytes: 9, max_batch_files: 9, max_batch_bytes: 9, max_references: 9 }
    gateway.faults.answer(LIMITS, 200, limits)
    gateway.faults.hang(LIMITS)
    gateway.faults.hang(CREATE)
    void store.pick(aFile())
    await vi.waitFor(() => expect(store.statuses()).toEqual(['pending']))
  })

  it('is picking until the chooser has ended', async () => {
    const store = open()
    const chooser = vi.spyOn(device.wx, 'chooseMessageFile').mockImplementationOnce(() => {})
    const choosing = store.choose()
    await vi.waitFor(() => expect(chooser).toHaveBeenCalled())
    expect(store.isPicking.value).toBe(true)
    chooser.mock.calls[0][0].fail({ errMsg: 'chooseMessageFile:fail cancel' })
    await expect(choosing).rejects.toThrow('已取消选择文件')
    expect(store.isPicking.value).toBe(false)
  })

  it('opens no chooser over a conversation that was opened while the limits were read', async () => {
    const store = open({ isShown: () => false })
    await store.pick(aFile())
    expect([device.picks.length, store.statuses()]).toEqual([1, []])
  })

  it('finds its record again after a lost creation', async () => {
    const store = open()
    gateway.faults.loseReply(CREATE)
    await store.pick(aFile())
    expect(store.statuses()).toEqual(['uncertain'])
    await store.check()
    await store.retry(store.id())
    expect([store.statuses(), records()]).toEqual([['ready'], ['ready']])
  })

  it('does not send again while the gateway may be saving', async () => {
    const store = await withFailedRow()
    gateway.workspace.setUploadStatus('upload-1', 'saving')
    await store.retry(store.id())
    expect([store.shown(), gateway.requests(PUT).length]).toEqual([['uncertain 保存结果待确认，请先检查状态。'], 1])
  })

  it('takes only the original file in place of a failed one', async () => {
    const store = await withFailedRow()
    await expect(store.pickAgain(aFile('a.txt', 'abcd'))).rejects.toThrow('请重新选择同名、同大小的原文件')
    await store.pickAgain(aFile('a.txt', 'xyz'))
    expect([store.shown(), records()]).toEqual([['uncertain 所选文件内容已变化，请重新选择原文件'], ['pending']])
  })

  it('refuses the receipt of another file', async () => {
    const store = open()
    gateway.faults.answer(CREATE, 200, { id: 'other', name: 'b.txt', status: 'pending' })
    await store.pick(aFile())
    expect([store.shown(), gateway.requests(PUT)]).toEqual([['failed 上传回执与所选文件不匹配，请检查上传记录'], []])
  })

  it.each([
    [19, 50, 20],
    [4, 5, 5],
  ])('with %i references and a limit of %i takes no two more', async (referenceCount, max_references, cap) => {
    gateway.workspace.setUploadLimits({ max_references })
    const store = open({ referenceCount })
    await expect(store.pick(aFile(), aFile())).rejects.toThrow(`文件及资源引用最多 ${cap} 个`)
    expect(store.statuses()).toEqual([])
  })

  it('drops the late answer of a check that a new attempt has overtaken', async () => {
    const store = await withFailedRow()
    const held = gateway.faults.hold(STATUS)
    const checking = store.check()
    await held.arrived
    await store.retry(store.id())
    held.release()
    await checking
    expect(store.statuses()).toEqual(['ready'])
  })
})

describe('cancelling', () => {
  it('needs no request for a file that waits, and aborts one that is being sent', async () => {
    const store = open()
    const held = gateway.faults.holdBeforeActing(PUT)
    const picking = store.pick(aFile('a.txt'), aFile('b.txt'))
    await held.arrived
    await store.cancel(store.id(1))
    await store.cancel(store.id(0))
    await picking
    expect(store.shown()).toEqual(['cancelled 已取消上传，请重新选择文件。', 'cancelled 已取消'])
    expect(records()).toEqual(['cancelled'])

    await store.pickAgain()
    expect(records()).toEqual(['cancelled', 'ready'])
  })

  it.each([
    ['succeeds', () => {}, ['cancelled']],
    ['is refused', () => gateway.workspace.setUploadLimits({ max_file_bytes: 1 }), []],
  ])('waits for a creation that then %s', async (_outcome, prepare, expected) => {
    const store = open()
    const held = gateway.faults.holdBeforeActing(CREATE)
    void store.pick(aFile())
    await held.arrived
    const cancelling = store.cancel(store.id())
    expect(store.shown()).toEqual(['uncertain 正在确认取消结果…'])
    prepare()
    held.release()
    await cancelling
    expect([store.statuses(), records(), gateway.requests(PUT)]).toEqual([['cancelled'], expected, []])
  })

  it.each([
    ['its reply is lost', () => gateway.faults.loseReply(CANCEL)],
    ['it is refused', () => gateway.faults.answer(CANCEL, 409)],
    ['it is refused while the file is being saved', refuseCancelWhileSaving],
    ['the record is gone', () => gateway.workspace.forgetUpload('upload-1')],
  ])('ends when %s', async (_case, prepare) => {
    const store = await withFailedRow()
    prepare()
    await store.cancel(store.id())
    expect(store.statuses()).toEqual(['cancelled'])
  })

  it('is completed by a check once the network is back', async () => {
    const store = await withFailedRow()
    gateway.faults.refuseConnection('*', { times: 2 })
    await store.cancel(store.id())
    expect(store.shown()).toEqual(['uncertain 取消结果待确认，请检查上传状态。'])
    await store.check()
    expect([store.statuses(), records()]).toEqual([['cancelled'], ['cancelled']])
  })

  it('is forgotten when the file is picked again', async () => {
    const store = await withFailedRow()
    gateway.faults.answer(CANCEL, 500)
    await store.cancel(store.id())
    gateway.faults.answer(PUT, 500)
    await store.pickAgain()
    await store.check()
    expect([store.statuses(), records()]).toEqual([['failed'], ['pending']])
  })
})

describe('an answer of the gateway', () => {
  it.each([
    [422, 'failed'],
    [408, 'uncertain'],
    [429, 'uncertain'],
    [503, 'uncertain'],
  ])('%i to a creation leaves the row %s', async (status, rowStatus) => {
    const store = open()
    gateway.faults.answer(CREATE, status, REFUSAL)
    await store.pick(aFile())
    expect(store.shown()).toEqual([`${rowStatus} 不支持此类型`])

    await store.cancel(store.id())
    expect([store.statuses(), records()]).toEqual([['cancelled'], rowStatus === 'failed' ? [] : ['cancelled']])
  })

  it('that the record is gone lets the file start anew', async () => {
    const store = await withFailedRow()
    const firstId = store.id()
    gateway.workspace.forgetUpload('upload-1')
    await store.check()
    expect(store.id()).not.toBe(firstId)
    await store.retry(store.id())
    expect(store.ready).toEqual(['uploads/a.txt'])
  })
})

describe('after a restart', () => {
  it('reports what arrived, asks again for what did not, and forgets what was cancelled', async () => {
    const before = open()
    const held = gateway.faults.hold(PUT)
    void before.pick(aFile('a.txt'), aFile('b.txt'), aFile('c.txt'))
    await held.arrived
    await before.cancel(before.id(2))
    before.dispose()

    const store = open()
    const released = 'reselect 文件数据已释放，请检查保存状态或重新选择原文件。'
    expect(store.shown()).toEqual([released, released])
    await store.check()
    expect([store.statuses(), store.ready]).toEqual([['ready', 'reselect'], ['uploads/a.txt']])
    expect(before.ready).toEqual([])
  })

  it('skips damaged rows', async () => {
    await withFailedRow()
    const [[key, saved]] = platform.storage as Map<string, object[]>
    platform.storage.set(key, [null, { ...saved[0], size: -1 }, { ...saved[0], name: 5 }, ...saved])
    expect(open().statuses()).toEqual(['reselect'])
  })
})

it('sends nothing after a sign-out, and keeps the rows for their own user', async () => {
  const store = open()
  const held = gateway.faults.hold(CREATE)
  const picking = store.pick(aFile())
  await held.arrived
  runLogoutHooks()
  lendCredential(gateway, 1002)
  const callCount = gateway.log.length
  held.release()
  await Promise.all([picking, store.check(), store.cancel(store.id()), store.choose()])
  expect([gateway.log.length, open().statuses()]).toEqual([callCount, []])

  lendCredential(gateway, 1001)
  expect(open().statuses()).toEqual(['reselect'])
})
