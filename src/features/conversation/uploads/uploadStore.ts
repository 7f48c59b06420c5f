/** The uploads of one composer: a row for each picked file, from the pick until it is in the workspace. */
import { UploadTexts } from './uploadWording'
import { computed, ref } from 'vue'
import { chooseFiles, IS_END_OF_PICK_CERTAIN, OPENS_ONLY_IN_PRESS } from '@/platform/files/chooseFiles'
import { removePickedCopies } from '@/platform/files/pickedCopies'
import type { PickedFile } from '@/platform/files/pickedFile'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { FinishedUpload, UploadLimits } from '@/services/api/records/uploads'
import { newRequestId } from '@/services/api/requestId'
import { registerLogoutHook } from '@/stores/auth/logoutHooks'
import { REFERENCE_LIMIT } from '@/stores/next/limits'
import { ignore } from '@/utils/attempt'
import { assertWithinLimits, readUploadLimits } from '../transfer/uploadLimits'
import { runUploadAttempt } from './uploadAttempt'
import { createUploadList, releaseFile } from './uploadList'
import { cancelUploadRecord, checkUploadRecord, forgetRecord } from './uploadRecord'
import { isUnfinished, type UploadEntry } from './uploadRow'

interface UploadHost {
  /** Whether the user still looks at this composer. */
  isShown(): boolean
  /** How many references the message being written holds already. */
  referenceCount(): number
  /** Told once for each finished upload, with the conversation that it belongs to by then. */
  onReady(receipt: FinishedUpload, conversationKey: string): void
}

export type UploadStore = ReturnType<typeof createUploadStore>

const liveStores = new Set<() => void>()

registerLogoutHook('next-composer-uploads', () => liveStores.forEach(dispose => dispose()))

function entryFor(file: PickedFile): UploadEntry {
  const { name, size, type } = file
  const row = { requestId: newRequestId(), name, size, type, status: 'pending', cancelRequested: false } as const
  return { row, file, token: 0, mayHaveRecord: false }
}

/** An attempt is running or waits for its turn. */
const isUnderWay = ({ row }: UploadEntry) => row.status === 'pending' || row.status === 'uploading'

export function createUploadStore(conversationKey: string, host: UploadHost) {
  const list = createUploadList(conversationKey, host.onReady, requestId => void check(requestId))
  const { entries, isAlive } = list
  /** From the press to the end of the chooser. On the web each press opens the chooser anew instead. */
  let isChoosing = false
  /**
   * How many choosers are open or have picked what has no row yet: on Android the app first copies it, which takes
   * seconds for a large file, and on the web the upload limits may still be on their way.
   */
  const picksUnderWay = ref(0)
  const isPicking = computed(() => picksUnderWay.value > 0)
  /** Files go strictly one after another, also those that are retried while a batch runs. */
  let lastAttempt = Promise.resolve()

  const entryOf = (requestId: string) =>
    isAlive() ? entries.find(({ row }) => row.requestId === requestId) : undefined

  function upload(entry: UploadEntry): Promise<void> {
    const isCurrent = list.beginWork(entry)
    list.show(entry, { status: 'pending' })
    return (lastAttempt = lastAttempt.then(() => runUploadAttempt(list, entry, isCurrent)))
  }

  /** A failure that arrives after a sign-out concerns nobody. */
  function failWhileAlive(failure: unknown): void {
    if (isAlive()) throw failure
  }

  /** The message waits for its files meanwhile. */
  function duringPick<Result>(step: Promise<Result>): Promise<Result> {
    picksUnderWay.value++
    return step.finally(() => picksUnderWay.value--)
  }

  function pickFiles(count: number): Promise<PickedFile[]> {
    return IS_END_OF_PICK_CERTAIN ? duringPick(chooseFiles(count)) : chooseFiles(count)
  }

  /** Afterwards the picker's copies of the files that no row took are removed. */
  async function withPickedFiles(pick: Promise<PickedFile[]>, use: (files: PickedFile[]) => Promise<void>) {
    const files = await pick
    try {
      if (isAlive()) await use(files)
    } finally {
      const unused = files.filter(file => !entries.some(entry => entry.file === file))
      await removePickedCopies(unused.map(file => file.path))
    }
  }

  /** The rows are there as soon as the limits are: until then the message could be sent without its files. */
  async function startFiles(files: PickedFile[], limitsReply: Promise<UploadLimits>): Promise<void> {
    const limits = await duringPick(limitsReply)
    if (!isAlive()) return
    assertWithinLimits(files, limits)
    const cap = Math.min(REFERENCE_LIMIT, limits.max_references)
    const unfinished = entries.filter(({ row }) => isUnfinished(row))
    if (host.referenceCount() + unfinished.length + files.length > cap) {
      throw new Error(`文件及资源引用最多 ${cap} 个，请先移除不需要的引用或上传项`)
    }

    const added = files.map(entryFor)
    entries.push(...added)
    await Promise.all(added.map(upload))
  }

  async function chooseWithin(limits: Promise<UploadLimits>): Promise<PickedFile[]> {
    if (OPENS_ONLY_IN_PRESS) return pickFiles(REFERENCE_LIMIT)
    isChoosing = true
    try {
      const { max_batch_files } = await limits
      // Over another conversation the user would pick for that one.
      return isAlive() && host.isShown() ? await pickFiles(max_batch_files) : []
    } finally {
      isChoosing = false
    }
  }

  async function choose(): Promise<void> {
    if (!isAlive() || isChoosing) return
    const limits = GatewayApi.workspace.uploadLimits().then(readUploadLimits)
    // On the web they arrive while the user picks, and a failure is told only once a file needs them.
    limits.catch(ignore)
    await withPickedFiles(chooseWithin(limits), files => startFiles(files, limits)).catch(failWhileAlive)
  }

  /** Reads the record of one unfinished row, or of all of them; a cancel that was asked for is completed. */
  async function check(requestId?: string): Promise<void> {
    for (const entry of entries.filter(({ row }) => requestId === undefined || row.requestId === requestId)) {
      if (!isAlive() || !isUnfinished(entry.row) || isUnderWay(entry)) continue
      await (entry.row.cancelRequested ? cancelUploadRecord(list, entry) : checkUploadRecord(list, entry))
    }
  }

  async function retry(requestId: string): Promise<void> {
    const entry = entryOf(requestId)
    if (entry?.file && entry.row.status === 'failed') await upload(entry)
  }

  async function cancel(requestId: string): Promise<void> {
    const entry = entryOf(requestId)
    if (!entry || !isUnfinished(entry.row)) return
    releaseFile(entry)
    entry.row.cancelRequested = true
    await cancelUploadRecord(list, entry)
  }

  async function uploadAgain(entry: UploadEntry, file: PickedFile | undefined): Promise<void> {
    const { row } = entry
    // A check may have found the upload finished while the picker was open.
    if (row.status === 'ready' || isUnderWay(entry)) return
    if (file?.name !== row.name || file.size !== row.size) {
      throw new Error(UploadTexts.anotherFile)
    }
    releaseFile(entry)
    if (row.status === 'cancelled') forgetRecord(entry)
    entry.file = file
    row.cancelRequested = false
    await upload(entry)
  }

  async function reselect(requestId: string): Promise<void> {
    const entry = entryOf(requestId)
    if (entry) await withPickedFiles(pickFiles(1), ([file]) => uploadAgain(entry, file)).catch(failWhileAlive)
  }

  function dispose(): void {
    list.dispose()
    liveStores.delete(dispose)
  }

  liveStores.add(dispose)
  return { rows: list.rows, isPicking, isAlive, moveTo: list.moveTo, choose, check, retry, cancel, reselect, dispose }
}
