/**
 * Keeps files as bytes in a map from path to content and offers the `wx` calls that fill, read,
 * list and delete them. Picked files get temporary paths in that map, so `readFile` finds them as
 * it finds files the app has written.
 */
export type Call<Fields> = Fields & { success(result: object): void; fail(failure: unknown): void }

export interface SampleFile {
  name: string
  content: string | Buffer
}

export type WeixinFiles = ReturnType<typeof createWeixinFiles>

/**
 * Copies the bytes first, because a small Buffer may be a slice of a larger shared pool, whose
 * whole memory `buffer` would give.
 */
const arrayBufferOf = (bytes: Buffer) => new Uint8Array(bytes).buffer

/** The `wx` calls for files, over a disk in memory. The chooser takes its answers from `picks`; without one it is cancelled. */
export function createWeixinFiles() {
  const disk = new Map<string, Buffer>()
  const picks: SampleFile[][] = []
  const folder = 'wxfile://usr'

  function chooseMessageFile({ success, fail }: Call<object>) {
    // Each call uses up one entry of `picks`. An empty list still succeeds, with no files.
    const tempFiles = picks.shift()?.map(({ name, content }) => {
      const path = `wxfile://tmp/${disk.size}`
      disk.set(path, Buffer.from(content))
      return { name, path, size: Buffer.byteLength(content), type: 'file' }
    })
    if (tempFiles) success({ tempFiles })
    else fail({ errMsg: 'chooseMessageFile:fail cancel' })
  }

  const manager = {
    readFile({ filePath, success, fail }: Call<{ filePath: string }>) {
      const bytes = disk.get(filePath)
      if (bytes) success({ data: arrayBufferOf(bytes) })
      else fail({ errMsg: 'readFile:fail no such file' })
    },
    writeFile: ({ filePath, data, success }: Call<{ filePath: string; data: ArrayBuffer }>) =>
      success(disk.set(filePath, Buffer.from(data))),
    readdir({ dirPath, success }: Call<{ dirPath: string }>) {
      const paths = [...disk.keys()].filter(path => path.startsWith(`${dirPath}/`))
      success({ files: paths.map(path => path.slice(dirPath.length + 1)) })
    },
    unlink: ({ filePath, success, fail }: Call<{ filePath: string }>) =>
      disk.delete(filePath) ? success({}) : fail({}),
  }

  return {
    disk,
    picks,
    wx: { env: { USER_DATA_PATH: folder }, chooseMessageFile, getFileSystemManager: () => manager },
  }
}
