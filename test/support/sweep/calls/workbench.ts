/*
 * Builds the sweep rows for the workspace beside the chat: browsing, searching, editing,
 * previewing and downloading files, and the sandbox. A second table covers the factor and strategy
 * lists opened from a conversation. A row's link prepares the gateway and returns where to start,
 * either the files section or a seeded session. Changes made behind the page's back are written
 * straight to the fake disk and noticed when the page comes back to the front.
 */
import type { Gateway } from '@gateway/index'
import { comeBack } from '@test/support/pageHooks'
import { useDownloads, useNativeFiles, useWeixinFiles } from '../../fakeFiles'
import { platform } from '../../fakePlatform'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { suggesting } from './chat'
import { ANY_CONTENT, ANY_RECEIPT, offers, press, shows } from './steps'

const files = () => ({ section: 'files' })
const EDITED = 'print("改过了")'

/**
 * Opens the file's menu and then presses one item of it, so the file must be listed in the open
 * tree.
 */
const choose = (item: string) => press('文件操作 AGENTS.md', item)
const previewing = {
  link: files,
  again: press('重新加载文件'),
  isDone: (screen: Screen) => screen.all('[aria-label=文件预览]').length > 0,
}

const downloading = {
  link: files,
  // The fakes must be in place before act starts the download, since isDone reads the mock they
  // install.
  reach: () => useDownloads(useNativeFiles('android')),
  act: choose('下载'),
  // Judged by the platform being asked to open the file, as nothing on the page shows it.
  isDone: () => (platform.uni.openDocument as ReturnType<typeof useDownloads>).mock.calls.length > 0,
}

/**
 * Stops before the confirming press. One row makes that press its act; another presses once to
 * meet a failure and then again.
 */
async function createFile(screen: Screen) {
  await choose('新建文件')(screen)
  await screen.type('新建文件名称', '笔记.md')
}

export function workbenchCalls(gateway: Gateway): SweptCall[] {
  // Fetched anew on each use, so writes go to the disk the gateway holds at that moment.
  const disk = () => gateway.workspace.filesOf(1001)
  const chat = () => ({ session_id: gateway.conversation.seedSession({ turns: ['你好'] }) })
  // The comma expression writes the script first and then returns the files section, so a.py is
  // there when the tree is read.
  const withScript = () => (disk().write('a.py', 'print(1)'), files())

  // Writes to the disk without going through the page, then brings the page back, which is what
  // makes it ask for revisions.
  function changeElsewhere(path: string, content: string) {
    disk().write(path, content)
    return comeBack()
  }

  return [
    { call: 'GET workspace/tree', link: files, isDone: shows('AGENTS.md') },
    {
      call: 'GET workspace/tree',
      name: 'a folder',
      // The root of the tree is read from the same endpoint; a path parameter marks the read of a
      // folder.
      where: url => url.searchParams.has('path'),
      link: files,
      act: press('展开 数据'),
      // An expanded folder offers only the collapse label, so it is closed first. If the failed
      // read left it closed, that step is skipped.
      async again(screen) {
        if (screen.has('收起 数据')) await screen.press('收起 数据')
        await screen.press('展开 数据')
      },
      isDone: shows('行情.csv'),
    },
    {
      call: 'GET workspace/search',
      name: 'in the files',
      link: files,
      reach: screen => screen.type('搜索文件或文件夹', '行情'),
      act: press('搜索'),
      keeps: '行情',
      isDone: shows('行情.csv'),
    },
    {
      call: 'POST workspace/tree/revisions',
      link: files,
      act: () => changeElsewhere('新文件.txt', ''),
      again: comeBack,
      told: 'nothing',
      isDone: shows('新文件.txt'),
    },
    {
      call: 'POST workspace/files/revisions',
      link: withScript,
      reach: press('a.py'),
      // The open file shows print(1), and the new content contains the words that isDone looks
      // for, so they can come only from the changed file.
      act: () => changeElsewhere('a.py', EDITED),
      again: comeBack,
      told: 'nothing',
      isDone: shows('改过了'),
    },
    {
      call: 'GET workspace/files/content',
      link: withScript,
      act: press('a.py'),
      again: press('重新加载文件'),
      isDone: shows('print(1)'),
    },
    {
      call: 'PUT workspace/files/content',
      link: withScript,
      reach: press('a.py'),
      // The input event carries the new text in its detail, and must precede the press, which
      // saves what the editor holds.
      async act(screen) {
        await screen.all('.code-editor textarea')[0].trigger('input', { detail: { value: EDITED } })
        await screen.press('保存修改')
      },
      told: /网络|超时|不可用|格式有误/,
      again: press('保存修改'),
      keeps: EDITED,
      isDone: shows(/已(自动|确认)?保存/),
    },
    { call: 'GET workspace/files/preview', ...previewing, act: press('展开 数据', '数据/行情.csv') },
    { call: 'POST workspace/files/preview/sheet', ...previewing, act: press('展开 研究', '研究/组合明细.xlsx') },
    {
      call: 'POST workspace/operations',
      name: 'a new file',
      link: files,
      reach: createFile,
      act: press('确认新建'),
      keeps: '笔记.md',
      isDone: shows('已新建文件'),
    },
    {
      call: 'POST workspace/operations',
      name: 'a deletion',
      link: withScript,
      act: press('文件操作 a.py', '删除', /^(确定|删除)$/),
      told: /网络|超时|不可用|格式有误/,
      again: press('查询 / 恢复操作'),
      // The deletion is proved by the entry leaving the tree, however the operation was confirmed.
      isDone: screen => !screen.has('a.py'),
    },
    {
      call: 'GET workspace/operations/:id',
      link: files,
      async reach(screen) {
        // Answers the create request with a 502, which leaves the page unsure whether the file was
        // made. Pressing confirm again in act then leads it to read the operation.
        gateway.faults.answer('POST workspace/operations', 502)
        await createFile(screen)
        await screen.press('确认新建')
      },
      act: press('确认新建'),
      keeps: '笔记.md',
      isDone: shows('已新建文件'),
    },
    {
      call: 'GET workspace/files/preview/pdf',
      link: files,
      reach: press('展开 报告', '报告/年报.pdf'),
      act(screen) {
        // Ties downloads to the fake Weixin disk before the press, so the opened document is
        // recorded for the borrowed isDone.
        useDownloads(useWeixinFiles().disk)
        return screen.press('打开完整文件')
      },
      isDone: downloading.isDone,
      accepts: ANY_CONTENT,
    },
    { call: 'POST mobile/download-ticket', ...downloading },
    { call: 'GET mobile/downloads/:ticket', ...downloading, accepts: ANY_CONTENT },

    {
      call: 'GET sandbox',
      link: chat,
      act: press('打开工作区', '沙箱状态与资源'),
      again: press('刷新状态'),
      isDone: offers('复制状态'),
    },
    {
      call: 'POST sandbox/prewarm',
      link: chat,
      reach: press('打开工作区', '沙箱状态与资源'),
      act: press('预热环境'),
      isDone: shows('预热请求已提交'),
      accepts: ANY_RECEIPT,
    },
    {
      call: 'PUT user/config/sandbox',
      link: chat,
      reach: press('打开工作区', '沙箱设置'),
      act: press('10 分钟'),
      isDone: shows('空闲回收设置已保存'),
    },
  ]
}

/** These need the sample factors and strategies. */
export function libraryCalls(gateway: Gateway): SweptCall[] {
  // Takes the list's title, which isDone puts into the aria-label it searches, so the factor and
  // strategy rows differ by this one word.
  const library = (title: string) => ({
    name: 'beside the chat',
    link: () => ({ session_id: gateway.conversation.seedSession({ turns: ['你好'] }) }),
    act: press('打开工作区'),
    again: press(/ · 重试$/),
    accepts: ['{}' as const],
    // Needs at least two buttons in the list, so a lone one, such as a retry, does not pass for
    // loaded entries.
    isDone: (screen: Screen) => screen.all(`[aria-label=${title}列表] .app-button`).length > 1,
  })

  // The last row is built by the chat table's helper, because the search is set off by typing a
  // mention there.
  return [
    { call: 'GET factors', ...library('因子库') },
    { call: 'GET strategies', ...library('策略库') },
    { call: 'GET asset-references/search', ...suggesting('@动量', '因子') },
  ]
}
