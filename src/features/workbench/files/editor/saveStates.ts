/*
 * Names the stages and outcomes of keeping a draft and its file in step, each with the message for
 * the user. The saver moves between these values, and their status steers it: a pending one lets
 * the autosave timer start, a halted one holds it back.
 */
import type { WorkspaceFileContent } from '@/services/api/records/workspaceFiles'

export interface AutosaveState {
  /** "conflict" and "error" stop automatic saving until the user acts. */
  status: 'idle' | 'pending' | 'saving' | 'saved' | 'conflict' | 'error'
  message?: string
  /** The version on disk, in a conflict. */
  remote?: WorkspaceFileContent
}

const conflict =
  (message: string) =>
  (remote?: WorkspaceFileContent): AutosaveState => ({ status: 'conflict', message, remote })

/**
 * Shared constants, because the saver compares states by identity: showing the same one twice
 * reports no change. A conflict is a new object on each call, so a newer remote version does get
 * reported.
 */
export const SaveStates = {
  idle: { status: 'idle' },
  edited: { status: 'pending', message: '有未保存修改' },
  editedWhileSaving: { status: 'pending', message: '有新的修改等待保存' },
  editedAfterLostReply: { status: 'pending', message: '原保存已确认，有新的修改等待保存' },
  overwriting: { status: 'pending', message: '正在用草稿覆盖磁盘新版本' },
  saving: { status: 'saving', message: '正在保存…' },
  saved: { status: 'saved', message: '已自动保存' },
  confirmed: { status: 'saved', message: '已确认保存到工作区' },
  reloaded: { status: 'saved', message: '已重新加载服务端内容' },
  synchronised: { status: 'saved', message: '已同步磁盘内容' },
} satisfies Record<string, AutosaveState>

export const Conflicts = {
  foundBeforeSaving: conflict('服务端文件已变化，自动保存已暂停'),
  refused: conflict('文件版本冲突，自动保存已暂停；你的修改仍然保留'),
  foundByPoll: conflict('磁盘文件已更新，自动保存已暂停'),
  compared: conflict('当前草稿与服务端内容对照'),
  editedWhileReloading: conflict('读取期间草稿已变化，已保留新编辑，请重新选择如何处理'),
}

export const isHalted = ({ status }: AutosaveState) => status === 'conflict' || status === 'error'
