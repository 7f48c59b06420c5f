/*
 * Checks the one-call upload against a fake gateway that can lose replies, fail or change a
 * record's status between tries. The main concern is that repeating an upload continues the
 * earlier record instead of storing the file twice. The fingerprint that recognises the repeated
 * file is tested on its own first.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { lendCredential, useGateway } from '@test/support/gateway'
import { fileFingerprint } from './fileFingerprint'
import { uploadFilesToWorkspace } from './uploadFiles'

const gateway = useGateway({ sampleData: false })
const PUT = 'PUT workspace/uploads/:id/content'
const bytesOf = (text: string) => new TextEncoder().encode(text).buffer as ArrayBuffer
/**
 * The size is the text's length, which equals the byte count only for ASCII text.
 */
const aFile = (name = 'a.txt', text = 'abc') => ({
  name,
  size: text.length,
  file: { arrayBuffer: async () => bytesOf(text) },
})
const upload = () => uploadFilesToWorkspace([aFile()])
const statuses = () => gateway.workspace.uploads(1001).map(record => record.status)

beforeEach(() => void lendCredential(gateway))

describe('the fingerprint', () => {
  it('holds name, size and two hashes', async () => {
    // The last number can be checked by hand: 97 * 961 + 98 * 31 + 99 = 96354 for the bytes of
    // "abc".
    expect(await fileFingerprint(aFile(), bytesOf('abc'))).toBe(['a.txt', 3, 440920331, 96354].join('\0'))
  })

  // The timer can fire only if hashing gives way between slices. Changing the very first byte then
  // shows that the hash state is carried through to the last slice.
  it('of 50 MiB lets other work run meanwhile, and still covers the first byte', async () => {
    const bytes = new Uint8Array(50 * 1024 * 1024)
    let hasOtherWorkRun = false
    setTimeout(() => (hasOtherWorkRun = true))
    const before = await fileFingerprint(aFile(), bytes.buffer)
    expect(hasOtherWorkRun).toBe(true)
    bytes[0] = 1
    expect(await fileFingerprint(aFile(), bytes.buffer)).not.toBe(before)
  })
})

describe('an upload in one call', () => {
  it('stores each file once, even when a reply is lost', async () => {
    gateway.workspace.setUploadLimits({ max_references: 0 })
    // The content arrives but its reply does not, so the upload has to learn of the success by
    // reading the record.
    gateway.faults.loseReply(PUT)
    const done = await uploadFilesToWorkspace([aFile('a.json', '{ "a": 1 }'), aFile('a.json', '')])
    const files = gateway.workspace.filesOf(1001)
    expect(done.map(({ reference }) => [reference.path, files.read(reference.path)?.toString()])).toEqual([
      ['uploads/a.json', '{ "a": 1 }'],
      ['uploads/a (2).json', ''],
    ])
    // One PUT for each file: the lost reply did not cause the content to be sent again.
    expect(gateway.requests(PUT)).toHaveLength(2)
  })

  // The first try leaves only a request id, which the second reuses to create the record. The
  // second PUT fails and the third try stops at "saving" without sending. Once the status is
  // "failed", the fourth sends the content again, which makes two PUTs and a single record.
  it('continues the same record through a lost creation, a failed PUT and an unclear save', async () => {
    gateway.faults.loseReply('POST workspace/uploads')
    await expect(upload()).rejects.toThrow('Network request failed')
    gateway.faults.answer(PUT, 500)
    await expect(upload()).rejects.toThrow('请先查询上传状态')
    gateway.workspace.setUploadStatus('upload-1', 'saving')
    await expect(upload()).rejects.toThrow('请先检查上传状态')
    gateway.workspace.setUploadStatus('upload-1', 'failed')
    await upload()
    expect([statuses(), gateway.requests(PUT).length]).toEqual([['ready'], 2])
  })

  it.each([
    ['cancelled', () => gateway.workspace.setUploadStatus('upload-1', 'cancelled'), '上次上传已取消'],
    ['gone', () => gateway.workspace.forgetUpload('upload-1'), '请求的资源不存在'],
  ])('starts anew after its record is %s', async (_state, end, message) => {
    gateway.faults.answer(PUT, 500)
    await expect(upload()).rejects.toThrow()
    end()
    // The try that discovers the dead record still fails, but it forgets the attempt, so the next
    // one gets upload-2.
    await expect(upload()).rejects.toThrow(message)
    expect(await upload()).toMatchObject([{ id: 'upload-2' }])
  })

  // Two files of 3 bytes each: a limit of 2 bytes refuses either one, a batch of 1 refuses the
  // pair, and 5 bytes in total fall short of 6. A limit of 1.5 is no valid limit.
  it.each([
    [{ max_file_bytes: 1.5 }, '上传限制无效，请稍后重试'],
    [{ max_file_bytes: 2 }, '所选文件超出上传限制'],
    [{ max_batch_files: 1 }, '所选文件超出上传限制'],
    [{ max_batch_bytes: 5 }, '所选文件超出上传限制'],
  ])('is refused under %j', async (limits, message) => {
    gateway.workspace.setUploadLimits(limits)
    await expect(uploadFilesToWorkspace([aFile(), aFile()])).rejects.toThrow(message)
    // Limits are checked for the whole batch before the first record is created.
    expect(statuses()).toEqual([])
  })

  it('puts nothing into the workspace of a user who signed in meanwhile', async () => {
    // Reading the file switches the account, which places the change between the start of the
    // upload and its first record.
    const arrayBuffer = async () => (lendCredential(gateway, 1002), bytesOf('abc'))
    await expect(uploadFilesToWorkspace([{ ...aFile(), file: { arrayBuffer } }])).rejects.toThrow('登录状态已变化')
    expect(gateway.workspace.uploads(1002)).toEqual([])
  })
})
