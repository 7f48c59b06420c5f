import { createHash } from 'node:crypto'
import { posix } from 'node:path'
import { Refusal } from '../core/routes'

/** Laid over an entry in listings: the marks of an unfinished copy, or a type that cannot be opened. */
export type Marks = Record<string, string | boolean>

interface Directory {
  type: 'directory'
  path: string
  marks?: Marks
}

export interface File {
  type: 'file'
  path: string
  bytes: Buffer
  /** Follows the content alone, so it survives a move. */
  etag: string
  /** New with every write. */
  revision: string
  marks?: Marks
}

export type Node = Directory | File

/** The root's path. */
export const ROOT = ''
const READ_ONLY_PATH = /^Skills($|\/MirtSkills($|\/))/

const digestOf = (content: Buffer | string) => createHash('sha256').update(content).digest('hex').slice(0, 32)

export const nameOf = (path: string) => posix.basename(path)
export const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))
export const extensionOf = (path: string) => posix.extname(path).slice(1).toLowerCase()
export const isReadOnly = (path: string) => READ_ONLY_PATH.test(path)
export const liesBelow = (path: string, directory: string) =>
  path !== ROOT && `/${path}`.startsWith(posix.join('/', directory, '/'))

function directoriesFirst(a: Node, b: Node): number {
  if (a.type !== b.type) return a.type === 'directory' ? -1 : 1
  return a.path < b.path ? -1 : 1
}

/** One user's workspace. Paths are relative and joined by "/". */
export class FileTree {
  private readonly nodes = new Map<string, Node>([[ROOT, { type: 'directory', path: ROOT }]])
  private writeCount = 0

  find(path: string): Node | undefined {
    return this.nodes.get(path)
  }

  read(path: string): Buffer | undefined {
    const node = this.find(path)
    return node?.type === 'file' ? node.bytes : undefined
  }

  /** For routes: refuses with 404 unless there is something at the path. */
  existing(path: string): Node {
    const node = this.find(path)
    if (!node) throw new Refusal(404, 'not_found', '文件或目录不存在')
    return node
  }

  existingFile(path: string): File {
    const node = this.existing(path)
    if (node.type !== 'file') throw new Refusal(400, 'not_a_file', '这是一个目录，不是文件')
    return node
  }

  list(directory: string): Node[] {
    return this.walk(directory)
      .filter(node => parentOf(node.path) === directory)
      .sort(directoriesFirst)
  }

  /** Everything below the directory, at any depth. */
  walk(directory = ROOT): Node[] {
    return [...this.nodes.values()].filter(node => liesBelow(node.path, directory))
  }

  /** Changes with the directory's own listing, not with what lies deeper. */
  listingRevision(directory: string): string {
    return digestOf(JSON.stringify(this.list(directory).map(node => [node.type, node.path, node.marks])))
  }

  /** Makes the missing parents too. */
  makeDirectory(path: string): void {
    if (this.find(path)?.type === 'directory') return
    if (this.find(path)) throw new Refusal(409, 'PATH_EXISTS', '同名文件已存在')
    this.makeDirectory(parentOf(path))
    this.nodes.set(path, { type: 'directory', path })
  }

  /** Creates or replaces the file, with its parents, and returns its etag. */
  write(path: string, content: Buffer | string): string {
    if (this.find(path)?.type === 'directory') throw new Refusal(409, 'PATH_EXISTS', '同名目录已存在')
    this.makeDirectory(parentOf(path))
    const bytes = Buffer.from(content)
    const etag = digestOf(bytes)
    this.nodes.set(path, { type: 'file', path, bytes, etag, revision: `f${++this.writeCount}` })
    return etag
  }

  /** Changes with anything at or below the path; empty when there is nothing. */
  fingerprint(path: string): string {
    const top = this.find(path)
    if (!top) return ''
    return digestOf(JSON.stringify([top, ...this.walk(path)].map(node => [node.path, 'etag' in node && node.etag])))
  }

  /** With all that a directory holds. */
  copy(source: string, target: string): void {
    for (const node of [this.existing(source), ...this.walk(source)]) {
      const path = target + node.path.slice(source.length)
      if (node.type === 'file') this.write(path, node.bytes)
      else this.makeDirectory(path)
    }
  }

  /** A directory goes with all it holds. */
  remove(path: string): void {
    for (const node of this.walk(path)) this.nodes.delete(node.path)
    if (path !== ROOT) this.nodes.delete(path)
  }
}
