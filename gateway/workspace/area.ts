/*
 * Holds what the workspace routes share: the area they are registered with, the shape of a listed
 * entry, and checks on paths and counts.
 */
import { fieldsOf, invalid } from '../core/body'
import type { Routes } from '../core/routes'
import { isReadOnly, nameOf, type FileTree, type Node } from './fileTree'

/** What the route files of the workspace share. */
export interface Area {
  routes: Routes
  filesOf(userId: number): FileTree
}

/** A file or directory as listings and searches tell it. */
export function entryOf(node: Node) {
  const { path, type } = node
  const size = node.type === 'file' ? node.bytes.length : undefined
  // The marks are spread last, so they can replace a field such as the type.
  return { path, name: nameOf(path), type, size, read_only: isReadOnly(path), ...node.marks }
}

export function pathsField(body: unknown, maxCount = Infinity): string[] {
  const { paths } = fieldsOf(body)
  const isList = Array.isArray(paths) && paths.every(path => typeof path === 'string')
  // An empty list is refused as well, so callers can rely on a first path.
  if (!isList || paths.length === 0 || paths.length > maxCount) throw invalid('paths')
  return paths
}

export function countParameter(query: URLSearchParams, name: string, fallback: number): number {
  const count = Number(query.get(name) ?? fallback)
  // Zero is allowed, fractions and negative numbers are not.
  if (!Number.isSafeInteger(count) || count < 0) throw invalid(name)
  return count
}
