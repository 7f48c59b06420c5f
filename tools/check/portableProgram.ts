import path from 'node:path'
import ts from 'typescript'
import { inProject, projectRoot } from '../project'

/** All that the mini-program and the native engine offer beyond the language. */
const SHARED_GLOBALS = `
  declare function setTimeout(callback: (...args: never[]) => unknown, ms?: number): number
  declare function setInterval(callback: (...args: never[]) => unknown, ms?: number): number
  declare function clearTimeout(timer: number | undefined): void
  declare function clearInterval(timer: number | undefined): void
  declare const console: Record<'debug' | 'log' | 'info' | 'warn' | 'error', (...values: unknown[]) => void>

  // Types only. Vue's own types name these two; unresolved, they make the value of every ref untyped.
  interface Node { nodeType: number }
  interface Window { window: Window }
`

// Plain TypeScript cannot read .vue files; vue-tsc reports the imports that are really missing.
const CANNOT_FIND_MODULE = 2307

function readProject() {
  const { config } = ts.readConfigFile(inProject('tsconfig.json'), ts.sys.readFile)
  return ts.parseJsonConfigFileContent(config, ts.sys, projectRoot)
}

/** The modules that run on every platform: all plain ones outside src/platform and the web twins. */
export function portableFiles() {
  return readProject().fileNames.filter(file => !/\/src\/platform\/|\.h5\.ts$|\/twins\.ts$/.test(file))
}

/**
 * Checks these files without the names of the browser, of Node and of the platform. They may import modules that
 * do use such names, which is why a tsconfig cannot do this: it would report those modules too.
 */
export function portabilityErrors(files: string[]) {
  const options = { ...readProject().options, lib: ['lib.es2020.d.ts'], types: [] }
  const globalsFile = 'sharedGlobals.d.ts'
  const host = ts.createCompilerHost(options)
  const readFile = host.readFile
  host.readFile = file => (path.basename(file) === globalsFile ? SHARED_GLOBALS : readFile(file))

  const program = ts.createProgram([globalsFile, ...files], options, host)
  const canary = program.getTypeChecker().resolveName('URL', undefined, ts.SymbolFlags.Value, false)
  if (canary) return ['An import brings in the names of the browser or of Node, which makes this check blind.']

  return files
    .flatMap(file => program.getSemanticDiagnostics(program.getSourceFile(file)))
    .filter(diagnostic => diagnostic.code !== CANNOT_FIND_MODULE)
    .map(diagnostic => ts.formatDiagnostic(diagnostic, host).trim())
}
