import { readFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join, posix } from 'node:path'

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

/** Serves a file of the web build. Its addresses are in hash form, so "/" is the only page. */
export async function serveWeb(root: string, path: string, response: ServerResponse): Promise<void> {
  try {
    // Normalised while it still begins with "/", so that no ".." leads out of the root.
    const inside = path === '/' ? 'index.html' : posix.normalize(decodeURIComponent(path).replace(/\\/g, '/'))
    const data = await readFile(join(root, inside))
    const contentType = CONTENT_TYPES[extname(inside)] ?? 'application/octet-stream'
    response.writeHead(200, { 'content-type': contentType, 'cache-control': 'no-cache' }).end(data)
  } catch {
    response.writeHead(404).end()
  }
}
