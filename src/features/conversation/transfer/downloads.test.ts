/*
 * Runs the transfer and download code against a fake gateway and fake platform files, once as a
 * native app and once as a mini-program. The tests check what ends up on the disk, what the viewer
 * is asked to open and which message a failure carries. They also cover account changes during a
 * transfer and addresses to which the credential must not go.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { useDownloads, useNativeFiles, useWeixinFiles } from '@test/support/fakeFiles'
import { platform } from '@test/support/fakePlatform'
import { lendCredential, useGateway } from '@test/support/gateway'
import { installAuthFailureHandler } from '@/services/api/authGates'
import { resolveRequestUrl } from '@/services/api/http'
import { downloadFile, downloadWorkspaceFiles, openWorkspaceDocument } from './downloads'
import { workspaceTransfer } from './workspaceTransfer'

const gateway = useGateway({ sampleData: false })
const REPORT = '报告/年报.pdf'
const storedReport = () => gateway.workspace.filesOf(1001).read(REPORT)

beforeEach(() => void lendCredential(gateway))

describe('a transfer', () => {
  const put = () => workspaceTransfer('PUT', '/api/x', new ArrayBuffer(1))

  // A 200 alone is not enough for a PUT: without a readable reply, it stays open whether the file
  // was saved.
  it.each([
    [500, '文件传输失败（HTTP 500）'],
    [200, '文件保存结果待确认'],
  ])('answered with %i and a page of text fails', async (status, message) => {
    gateway.faults.answer('*', status, '<html>')
    await expect(put()).rejects.toThrow(message)
  })

  it('ends the session on a 401, unless that was meant for the user before', async () => {
    const signOut = vi.fn(async () => {})
    installAuthFailureHandler(signOut)
    gateway.accounts.revokeTokens()
    // The reply is held back so that the account can change between request and answer.
    const held = gateway.faults.hold('*')
    const late = workspaceTransfer('GET', '/api/workspace/tree')
    await held.arrived
    lendCredential(gateway, 1002)
    held.release()
    await expect(late).rejects.toThrow('账号已切换，请重新选择文件')
    // The second user's own request succeeds, which shows that the late 401 did not end the new
    // session.
    await workspaceTransfer('GET', '/api/workspace/tree')
    expect(signOut).not.toHaveBeenCalled()

    gateway.faults.answer('*', 401)
    await expect(put()).rejects.toThrow('文件传输失败（HTTP 401）')
    // The sign-out may start only after the transfer has been rejected, hence the wait.
    await vi.waitFor(() => expect(signOut).toHaveBeenCalledOnce())
  })
})

describe('a download in the native app', () => {
  function device() {
    const disk = useNativeFiles('android')
    return { disk, viewer: useDownloads(disk) }
  }

  it('opens the document under its own name', async () => {
    const { disk, viewer } = device()
    await openWorkspaceDocument(REPORT)
    const [{ filePath, fileType }] = viewer.mock.calls[0]
    // The native app goes by ticket even for a PDF. A numbered folder keeps exports apart, so the
    // file itself can keep its plain name.
    expect([filePath, fileType]).toEqual([expect.stringMatching(/\/mirt-export-\d+-\d+\/年报\.pdf$/), 'pdf'])
    expect(disk.get(filePath.replace('file://', ''))).toEqual(storedReport())
  })

  it('says where the file is when the viewer cannot open it', async () => {
    device().viewer.mockImplementation(call => call.fail({}))
    // A viewer that refuses the file does not fail the download: the name is still returned, and a
    // dialog tells where the file is.
    expect(await downloadWorkspaceFiles(['报告'])).toBe('报告.zip')
    const content = '「报告.zip」已下载到应用缓存目录，当前设备暂不支持预览该类型。'
    expect(platform.uni.showModal.mock.calls).toMatchObject([[{ title: '文件已下载', content, showCancel: false }]])
  })

  // The first checkpoint runs in downloadFile itself, so calls 2 and 4 fall within the saving that
  // follows.
  it.each([2, 4])('opens nothing when checkpoint %i fails', async failingCall => {
    const { viewer } = device()
    let calls = 0
    const checkpoint = () => {
      if (++calls === failingCall) throw new Error('账户已变化')
    }
    await expect(downloadFile(resolveRequestUrl('/api/models'), 'a.json', checkpoint)).rejects.toThrow('账户已变化')
    expect(viewer).not.toHaveBeenCalled()
  })

  // The first two tickets fail the path pattern, one for its query and one for lying outside the
  // downloads path. The third fits the pattern and fails only when it is fetched.
  it.each([
    ['/api/mobile/downloads/a?b', '下载地址无效'],
    ['/api/sessions', '下载地址无效'],
    ['/api/mobile/downloads/expired', '下载失败（HTTP 404）'],
  ])('with the ticket %s fails', async (url, message) => {
    const { viewer } = device()
    gateway.faults.answer('POST mobile/download-ticket', 200, { url, filename: 'a.csv' })
    await expect(downloadWorkspaceFiles([REPORT])).rejects.toThrow(message)
    expect(viewer).not.toHaveBeenCalled()
  })

  it('sends the credential to no other host, and asks for no empty ticket', async () => {
    device()
    // In the second address the part before the @ is user information, so the real host is the one
    // after it. The third has no origin at all.
    for (const url of ['https://elsewhere.example/a', 'http://mirt.localhost@elsewhere.example/a', '/api/a']) {
      await expect(downloadFile(url, 'a')).rejects.toThrow('下载地址无效')
    }
    await expect(downloadWorkspaceFiles([])).rejects.toThrow('请选择需要下载的文件')
    // The refusals come before the network is touched, so no header could have left the app.
    expect(platform.uni.request).not.toHaveBeenCalled()
  })
})

it('keeps only the latest preview in the mini-program', async () => {
  const { disk } = useWeixinFiles()
  const viewer = useDownloads(disk)
  disk.set('wxfile://usr/settings.json', Buffer.from('{}'))
  await openWorkspaceDocument('报告/行业轮动纪要.docx')
  // The title decides the kind, whatever its case, while the path says which file is fetched.
  await openWorkspaceDocument(REPORT, '2024/年报.PDF')

  const [{ filePath }] = viewer.mock.calls[1]
  // The slash in the title becomes an underscore; otherwise it would name a folder.
  expect(filePath).toMatch(/^wxfile:\/\/usr\/mirt-\d+-2024_年报\.PDF$/)
  // The first preview is gone, but the settings file, which is not a preview, must survive the
  // cleanup.
  expect([...disk.keys()]).toEqual(['wxfile://usr/settings.json', filePath])
  expect(disk.get(filePath)).toEqual(storedReport())

  viewer.mockImplementation(call => call.fail({ errMsg: 'openDocument:fail' }))
  await expect(openWorkspaceDocument(REPORT)).rejects.toThrow('openDocument:fail')
  // A preview that fails to open is removed as well, which leaves only the settings file.
  expect(disk.size).toBe(1)
})
