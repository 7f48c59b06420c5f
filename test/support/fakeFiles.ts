/** Stand-ins for the pickers, file systems and viewer of the mini-program and the native apps. */
import { vi } from 'vitest'
import { createWeixinFiles, type Call } from '../harness/weixinHost/files'
import { platform, usePlatform } from './fakePlatform'

type Done<Result> = (result: Result) => void
type Failed = (failure: unknown) => void

/**
 * Call it after the fresh platform is installed, since installing resets the global `wx`.
 */
export function useWeixinFiles() {
  const files = createWeixinFiles()
  usePlatform('weixin')
  Object.assign(globalThis, { wx: files.wx })
  return files
}

/** The native runtime with a disk in memory, whose paths are absolute. `bridges` are laid over it. */
export function useNativeFiles(os: 'android' | 'ios', bridges: object = {}, disk = new Map<string, Buffer>()) {
  // An entry is only a view of a path: it is made on demand, and folders need not exist on the
  // disk. Callbacks run before the call returns.
  const entryAt = (path: string) => ({
    fullPath: path,
    toLocalURL: () => `file://${path}`,
    file: (done: Done<string>) => done(path),
    remove: (done: Done<boolean>) => done(disk.delete(path)),
    // Cuts at the last slash, so `/doc/a/b.pdf` gives `/doc/a`.
    getParent: (done: Done<object>): void => done(entryAt(path.slice(0, path.lastIndexOf('/')))),
    getDirectory: (name: string, _flags: object, done: Done<object>): void => done(entryAt(`${path}/${name}`)),
    copyTo(folder: { fullPath: string }, name: string, done: Done<object>): void {
      // Both paths then hold the same Buffer, so changing its bytes in place would show under
      // both.
      disk.set(`${folder.fullPath}/${name}`, disk.get(path)!)
      done(entryAt(`${folder.fullPath}/${name}`))
    },
  })

  const io = {
    // Only a leading `_doc` is replaced: `_doc/a.pdf` becomes `/doc/a.pdf`.
    convertLocalFileSystemURL: (url: string) => url.replace(/^_doc/, '/doc'),
    resolveLocalFileSystemURL(url: string, done: Done<object>, failed: Failed) {
      const path = url.replace('file://', '')
      if (disk.has(path)) done(entryAt(path))
      else failed({ message: '路径不存在' })
    },
    FileReader: class {
      onload?: Done<object>
      readAsDataURL(path: string) {
        this.onload?.({
          target: { result: `data:application/octet-stream;base64,${disk.get(path)!.toString('base64')}` },
        })
      }
    },
  }
  usePlatform(os)
  // A bridge named `io` would replace the whole file system above, not merge with it.
  Object.assign(globalThis, { plus: { io, ...bridges } })
  return disk
}

/** Gives the platform a file download onto the disk, and a viewer, which is returned. */
export function useDownloads(disk: Map<string, Buffer>) {
  platform.uni.downloadFile = ({
    url,
    header,
    success,
    fail,
  }: Call<{ url: string; header: Record<string, string> }>) => {
    // Named by the number of files on the disk: the first download onto an empty one is
    // `/downloads/0`.
    const tempFilePath = `/downloads/${disk.size}`
    const save = ({ statusCode, data }: { statusCode: number; data: unknown }) => {
      // A reply with an error status is stored too, and its status is passed on for the caller to
      // judge.
      disk.set(tempFilePath, Buffer.from(data as ArrayBuffer))
      success({ statusCode, tempFilePath })
    }
    // Looked up at the time of the call, so a request mock that a test has replaced also serves
    // downloads. Asking for an array buffer keeps the bytes from being decoded as text.
    platform.uni.request({ url, header, responseType: 'arraybuffer', success: save, fail })
  }
  const viewer = vi.fn((call: Call<{ filePath: string; fileType?: string }>) => call.success({}))
  platform.uni.openDocument = viewer
  return viewer
}
