import { createEvents } from './events'

type Done = (download: { filename: string }, status: number) => void

/** Where the saved files can be read, by the path that the app knows. */
const addresses = new Map<string, string>()

/** The shell's downloader. Without an answer of the server it reports the status 0. */
export const downloader = {
  createDownload(url: string, { filename: folder, timeout }: { filename: string; timeout: number }, done: Done) {
    const headers = new Headers()
    const stop = new AbortController()

    async function start() {
      const signal = AbortSignal.any([stop.signal, AbortSignal.timeout(timeout * 1000)])
      const download = { filename: `${folder}${addresses.size + 1}` }
      const status = await fetch(url, { headers, signal })
        .then(async reply => {
          addresses.set(download.filename, URL.createObjectURL(await reply.blob()))
          return reply.status
        })
        .catch(() => 0)
      if (!stop.signal.aborted) done(download, status)
    }

    return {
      ...createEvents(),
      start: () => void start(),
      abort: () => stop.abort(),
      setRequestHeader: (name: string, value: string) => headers.set(name, value),
    }
  },
}

export const downloadedAddress = (path: string) => addresses.get(path)
