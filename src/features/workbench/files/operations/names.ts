import { hasControlCharacter } from '@/stores/next/workbench/paths'
import { joinPath } from '../pathRules'

/** A name that would lead into another directory. */
export const leavesDirectory = (name: string) => /[/\\]/.test(name) || name === '.' || name === '..'
export const isValidNewName = (name: string) => name !== '' && !leavesDirectory(name) && !hasControlCharacter(name)

/** The first free path with a suffix before the extension. A name whose only dot leads it has no extension. */
function freePath(directory: string, name: string, taken: ReadonlySet<string>, suffixOf: (turn: number) => string) {
  const dot = name.lastIndexOf('.')
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  for (let turn = 1; ; turn++) {
    const path = joinPath(directory, base + suffixOf(turn) + extension)
    if (!taken.has(path)) return path
  }
}

/** For a copy beside its source: "a 副本.csv", "a 副本 2.csv". */
export function duplicatePath(directory: string, name: string, taken: ReadonlySet<string>): string {
  return freePath(directory, name, taken, turn => (turn === 1 ? ' 副本' : ` 副本 ${turn}`))
}

/** For a name that is in use at the target: "a (2).csv". */
export function numberedPath(directory: string, name: string, taken: ReadonlySet<string>): string {
  return freePath(directory, name, taken, turn => ` (${turn + 1})`)
}
