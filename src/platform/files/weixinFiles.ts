/** Files in the mini-program: those sent in chats, and its own user data folder. */
import { attempt } from '@/utils/attempt'
import { platformFileError } from './fileError'
import { lastPathPart } from './fileNames'
import { pickCancelled, type PickedFile } from './pickedFile'

interface Callbacks<Answer> {
  success(answer: Answer): void
  fail(failure: unknown): void
}

interface FileSystemManager {
  readFile(call: { filePath: string } & Callbacks<{ data: ArrayBuffer }>): void
  writeFile(call: { filePath: string; data: ArrayBuffer } & Callbacks<unknown>): void
  readdir(call: { dirPath: string } & Callbacks<{ files: string[] }>): void
  unlink(call: { filePath: string } & Callbacks<unknown>): void
}

declare const wx: {
  env: { USER_DATA_PATH?: string }
  getFileSystemManager(): FileSystemManager
  chooseMessageFile(call: { count: number } & Callbacks<{ tempFiles: Partial<PickedFile>[] }>): void
}

function ask<Answer>(call: (callbacks: Callbacks<Answer>) => void): Promise<Answer> {
  return new Promise<Answer>((success, fail) => call({ success, fail })).catch(failure => {
    throw platformFileError(failure)
  })
}

export async function chooseMessageFiles(count: number): Promise<PickedFile[]> {
  const { tempFiles } = await ask<{ tempFiles: Partial<PickedFile>[] }>(callbacks =>
    wx.chooseMessageFile({ count, ...callbacks }),
  ).catch((failure: Error) => Promise.reject(/:fail cancel/.test(failure.message) ? pickCancelled() : failure))
  return tempFiles.map(({ name, size = 0, path, type }) => ({
    name: name || lastPathPart(path ?? '') || 'upload',
    size,
    path,
    type,
  }))
}

export function weixinUserFolder(): string | undefined {
  return attempt(() => wx.env.USER_DATA_PATH)
}

/** Nothing outside the mini-program. */
export function weixinFileSystem() {
  const manager = attempt(() => wx.getFileSystemManager())
  if (!manager) return undefined
  return {
    read: async (filePath: string) =>
      (await ask<{ data: ArrayBuffer }>(callbacks => manager.readFile({ filePath, ...callbacks }))).data,
    write: (filePath: string, data: ArrayBuffer) =>
      ask(callbacks => manager.writeFile({ filePath, data, ...callbacks })),
    list: async (dirPath: string) =>
      (await ask<{ files: string[] }>(callbacks => manager.readdir({ dirPath, ...callbacks }))).files,
    remove: (filePath: string) => ask(callbacks => manager.unlink({ filePath, ...callbacks })),
  }
}
