/*
 * Makes a report or records file for a run, uploads it to the workspace and downloads it from
 * there. Both exports go through runExport and differ just in the function that makes the file and
 * the fallback error text. Busy, error and message are all derived from one state, so they cannot
 * contradict each other. The guard and the watcher share `subject`, which ties an export to the
 * run it was started for.
 */
import { computed, shallowRef, watch } from 'vue'
import { downloadWorkspaceFiles } from '@/features/conversation/transfer/downloads'
import { uploadFilesToWorkspace } from '@/features/conversation/transfer/uploadFiles'
import { failureText } from '@/services/api/errorText'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'
import { runKey } from '../results/runIdentity'
import { makeRecordsFile, makeReportFile, type ExportFile, type ExportJob } from './exportFiles'
import type { RecordField } from './records/recordsFile'

/**
 * The error text exists only in the failed state, so a reader must check the name first.
 */
type ExportState = { name: 'idle' | 'working' | 'saved' } | { name: 'failed'; error: string }

/** By way of the workspace: only a download gives a file to the user on every platform, and there it stays at hand. */
async function saveToWorkspace({ name, mediaType, bytes }: ExportFile, isWanted: IsWanted): Promise<void> {
  // Hands over the whole underlying buffer, so `bytes` must span all of it: a view on part of a
  // larger buffer would send more than `size` states.
  const file = { arrayBuffer: async () => bytes.buffer as ArrayBuffer }
  const [upload] = await uploadFilesToWorkspace([{ name, size: bytes.length, type: mediaType, file }])
  // An export abandoned during the upload leaves its file in the workspace; just the download is
  // skipped.
  if (isWanted()) await downloadWorkspaceFiles([upload.reference.path])
}

/** One export at a time. Turning to another run or attempt silently abandons it. */
export function useReportExport(source: Omit<ExportJob, 'isWanted'>) {
  // The kind is part of the key, so a factor run and a strategy run with equal run keys remain
  // different subjects.
  const subject = () => source.kind + runKey(source.run)
  const guard = useRequestGuard(subject)
  const state = shallowRef<ExportState>({ name: 'idle' })
  const busy = computed(() => state.value.name === 'working')

  async function runExport(makeFile: (job: ExportJob) => Promise<ExportFile | undefined>, fallback: string) {
    // The state turns to working before the first await, so two presses in quick succession start
    // one export.
    if (busy.value) return
    const isWanted = guard.begin()
    state.value = { name: 'working' }
    try {
      const file = await makeFile({ kind: source.kind, title: source.title, run: source.run, isWanted })
      if (file && isWanted()) await saveToWorkspace(file, isWanted)
      // Asked again after the waiting, because an abandoned export must not overwrite the state
      // that now belongs to another run.
      if (isWanted()) state.value = { name: 'saved' }
    } catch (failure) {
      if (isWanted()) state.value = { name: 'failed', error: failureText(failure, fallback) }
    }
  }

  function reset() {
    state.value = { name: 'idle' }
  }

  // Runs in the same step as the change. With a delayed flush, `busy` could still be true for the
  // old run and swallow an export of the new one.
  watch(subject, reset, { flush: 'sync' })

  return {
    busy,
    error: computed(() => (state.value.name === 'failed' ? state.value.error : '')),
    message: computed(() => (state.value.name === 'saved' ? '报告已生成，可在工作区 uploads 中再次下载' : '')),
    dismiss: reset,
    exportPdf: () => runExport(makeReportFile, '报告导出失败'),
    exportRecords: (field: RecordField) => runExport(job => makeRecordsFile(job, field), '记录导出失败'),
  }
}
