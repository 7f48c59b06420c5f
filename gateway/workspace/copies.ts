/** Copies that take a while. Until one ends, its target is listed with the marks by which a client can resume it. */
import type { FileTree } from './fileTree'

const LARGE_COPY_ENTRIES = 200
const LARGE_COPY_MS = 3000

export interface Outcome {
  status: string
  [field: string]: unknown
}

interface CopyRequest {
  requestId: string
  source: string
  target: string
}

interface SlowCopy extends CopyRequest {
  files: FileTree
  sourceFingerprint: string
  /** An interrupted copy waits until it is sent again. */
  dueAt: number
  outcome: Outcome
}

export type Copies = ReturnType<typeof createCopies>

export function createCopies() {
  const slowCopies: SlowCopy[] = []
  let interruptsNext = false

  function mark({ files, requestId, source, target, outcome }: SlowCopy) {
    const request = { operation_request_id: requestId, source_path: source, target_path: target }
    const marks = { incomplete: true, operation_status: outcome.status, ...request }
    files.existing(target).marks = outcome.status === 'completed' ? undefined : marks
  }

  function finish(copy: SlowCopy) {
    const { files, source, target } = copy
    if (copy.outcome.status !== 'pending') return
    if (files.find(target)?.marks?.operation_request_id !== copy.requestId) {
      copy.outcome = { status: 'conflict', message: '未完成的副本已被删除' }
      return
    }
    const isSourceUnchanged = files.fingerprint(source) === copy.sourceFingerprint
    if (isSourceUnchanged) files.copy(source, target)
    copy.outcome = isSourceUnchanged ? { status: 'completed' } : { status: 'conflict', message: '复制期间来源已变化' }
    mark(copy)
  }

  function start(files: FileTree, request: CopyRequest, isInterrupted = interruptsNext): Outcome {
    const { source, target } = request
    interruptsNext = false
    if (!isInterrupted && files.walk(source).length <= LARGE_COPY_ENTRIES) {
      files.copy(source, target)
      return { status: 'completed' }
    }
    if (files.existing(source).type === 'file') files.write(target, '')
    else files.makeDirectory(target)

    const dueAt = isInterrupted ? Infinity : Date.now() + LARGE_COPY_MS
    const outcome = { status: 'pending', message: '正在复制' }
    const copy = { ...request, files, sourceFingerprint: files.fingerprint(source), dueAt, outcome }
    slowCopies.push(copy)
    mark(copy)
    return outcome
  }

  const find = (files: FileTree, requestId: string) =>
    slowCopies.find(copy => copy.files === files && copy.requestId === requestId)

  return {
    start,
    outcomeOf: (files: FileTree, requestId: string) => find(files, requestId)?.outcome,
    /** Undefined when no slow copy has this id. */
    resume(files: FileTree, requestId: string): Outcome | undefined {
      const copy = find(files, requestId)
      if (copy) finish(copy)
      return copy?.outcome
    },
    /** Called before every look at a workspace, so no timer is needed. */
    finishDue: () => slowCopies.filter(copy => copy.dueAt <= Date.now()).forEach(finish),
    /** The next copy answers "pending" and stays so until it is sent again. */
    interruptNext: () => void (interruptsNext = true),
  }
}
