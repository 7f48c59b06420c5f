/*
 * Collects workspace warnings while events are folded and merges them with the stored ones.
 */
import type { RunRecord, RunWarning } from '@/services/api/records/runs'
import { filledText, recordsIn } from '@/utils/values'
import type { NumberedEvent, RunFold } from './runFold'

const UnarchivedFilesMessage = '本轮在工作区根目录产生了未归档文件，请移入任务目录'

export function foldWarning(fold: RunFold, event: NumberedEvent): void {
  // File names decide only when the event has no code of its own.
  const namesFiles = !event.code && Array.isArray(event.paths) && event.paths.some(filledText)
  const isUnarchived = event.message === UnarchivedFilesMessage || namesFiles
  // The id depends on run and sequence number alone, so `warningsOf` can recognise a warning that
  // was stored before.
  fold.warnings.push({
    id: `${fold.runId}:workspace-warning:${event.seq}`,
    code: isUnarchived ? 'workspace_unarchived_files' : 'workspace_archive_failed',
  })
}

/** The stored warnings, then those of the events that are not stored yet. */
export function warningsOf(fold: RunFold, base: RunRecord): RunWarning[] {
  const stored = recordsIn(base.warnings)
  const added = fold.warnings.filter(warning => !stored.some(({ id }) => id === warning.id))
  return [...stored, ...added]
}
