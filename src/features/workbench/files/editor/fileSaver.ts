/**
 * Keeps one tab's draft and its file in step. The rule: a draft only ever carries the etag of a version that it grew
 * from or that the user chose to overwrite, and a dirty draft is only replaced when the user asks for it.
 */
import { ApiError } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import type { WorkspaceFileContent, WorkspaceSaveRequest } from '@/services/api/records/workspaceFiles'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { ignore } from '@/utils/attempt'
import { newFileRequestId } from '../fileRequestId'
import { isReadOnlyTab, isUnvalidated } from './fileTypes'
import { Conflicts, isHalted, SaveStates, type AutosaveState } from './saveStates'

export type DocumentFields = Pick<WorkspaceTab, 'draft' | 'dirty' | 'etag' | 'readOnly' | 'needsValidation'>

interface Needs {
  tab: Readonly<WorkspaceTab>
  path: string
  delayMs: number
  read(path: string): Promise<WorkspaceFileContent>
  write(request: WorkspaceSaveRequest): Promise<{ etag: string }>
  update(fields: DocumentFields): void
  stateChanged(): void
  isPaused(): boolean
  /** False for good once the tab was closed or moved, or the account has changed. */
  isCurrent(): boolean
}

export type FileSaver = ReturnType<typeof createFileSaver>

export function createFileSaver(needs: Needs) {
  const { tab, path, update, isCurrent } = needs
  let state: AutosaveState = SaveStates.idle
  let timer: ReturnType<typeof setTimeout> | undefined
  let saveInFlight: Promise<void> | null = null
  let endedSaveCount = 0
  /** Kept until its outcome is known: it may have landed although its reply was lost. */
  let lastRequest: WorkspaceSaveRequest | null = null

  const read = () => needs.read(path)
  const hasEditsToSave = () => Boolean(tab.dirty) && tab.draft !== undefined && !isReadOnlyTab(tab)
  const waitForSave = () => saveInFlight?.catch(ignore) ?? Promise.resolve()

  function show(newState: AutosaveState) {
    if (newState === state) return
    state = newState
    needs.stateChanged()
  }

  function disarm() {
    clearTimeout(timer)
  }

  function arm() {
    disarm()
    if (state.status !== 'pending' || saveInFlight || needs.isPaused()) return
    timer = setTimeout(() => save().catch(ignore), needs.delayMs)
  }

  function schedule() {
    if (!hasEditsToSave() || isHalted(state)) return disarm()
    if (!saveInFlight) show(SaveStates.edited)
    arm()
  }

  /** From here on the draft is based on this version. */
  function baseOn(etag: string, fields: DocumentFields) {
    disarm()
    lastRequest = null
    update({ etag, needsValidation: false, ...fields })
  }

  function adopt(file: WorkspaceFileContent) {
    baseOn(file.etag, { draft: file.content, dirty: false, readOnly: file.read_only })
  }

  function requestFor(content: string): WorkspaceSaveRequest {
    const base_etag = tab.etag ?? ''
    if (lastRequest?.base_etag === base_etag && lastRequest.content === content) return lastRequest
    return { path, content, base_etag, request_id: newFileRequestId() }
  }

  async function isStillBasedOnDisk(request: WorkspaceSaveRequest): Promise<boolean> {
    const file = await read()
    if (!isCurrent()) return false
    update({ readOnly: file.read_only })
    if (file.read_only) throw new Error('此文件为只读，修改已保留')

    if (file.etag === request.base_etag) update({ needsValidation: false })
    else show(Conflicts.foundBeforeSaving(file))
    return file.etag === request.base_etag
  }

  async function showFailure(failure: unknown) {
    if (failure instanceof ApiError && failure.status === 409) {
      const remote = await read().catch(() => undefined)
      show(Conflicts.refused(remote))
    } else {
      show({ status: 'error', message: failureText(failure, '保存失败，修改已保留，可手动重试') })
    }
  }

  async function send(request: WorkspaceSaveRequest): Promise<void> {
    try {
      if (isUnvalidated(tab) && !(await isStillBasedOnDisk(request))) return
      const { etag } = await needs.write(request)
      if (!isCurrent()) return
      baseOn(etag, { dirty: tab.draft !== request.content })
      show(tab.dirty ? SaveStates.editedWhileSaving : SaveStates.saved)
    } catch (failure) {
      if (isCurrent()) await showFailure(failure)
      if (isCurrent()) throw failure
    }
  }

  /** Saves now, or joins the save in flight. */
  async function save(): Promise<void> {
    disarm()
    if (saveInFlight) return saveInFlight
    if (!isCurrent() || !hasEditsToSave()) return
    if (state.status === 'conflict') throw new Error('文件版本冲突，请先查看服务端内容或重新加载')

    lastRequest = requestFor(tab.draft ?? '')
    show(SaveStates.saving)
    saveInFlight = send(lastRequest).finally(() => {
      saveInFlight = null
      endedSaveCount += 1
      if (isCurrent()) arm()
    })
    return saveInFlight
  }

  /** Nothing when a save or another read overlapped: the reply may then be older than the draft. */
  async function readUndisturbed(): Promise<WorkspaceFileContent | null> {
    const [etagBefore, saveCountBefore] = [tab.etag, endedSaveCount]
    const file = await read()
    const isDisturbed = saveInFlight !== null || endedSaveCount !== saveCountBefore || tab.etag !== etagBefore
    return isCurrent() && !isDisturbed ? file : null
  }

  /** Gives the tab its text. True when unsaved edits were kept although the file has changed. */
  async function load(): Promise<boolean> {
    const file = await readUndisturbed()
    if (!file) return false
    if (tab.dirty && tab.draft !== undefined && tab.draft !== file.content) {
      update({ readOnly: file.read_only, needsValidation: false })
      return file.etag !== tab.etag
    }
    adopt(file)
    show(SaveStates.idle)
    return false
  }

  function reconcile(file: WorkspaceFileContent) {
    update({ readOnly: file.read_only })
    if (lastRequest?.content === file.content) {
      baseOn(file.etag, { dirty: tab.draft !== file.content })
      show(tab.dirty ? SaveStates.editedAfterLostReply : SaveStates.confirmed)
      arm()
    } else if (!tab.dirty || tab.draft === file.content) {
      adopt(file)
      show(SaveStates.synchronised)
    } else if (tab.etag !== file.etag) {
      disarm()
      lastRequest = null
      show(Conflicts.foundByPoll(file))
    }
  }

  /** The file may have changed: reads it and merges it. False when the reply could not be used. */
  async function synchronise(isWanted: () => boolean): Promise<boolean> {
    const file = await readUndisturbed()
    if (file?.path !== path || !isWanted()) return false
    reconcile(file)
    return true
  }

  async function compare(): Promise<void> {
    const file = await readUndisturbed()
    if (!file) return
    disarm()
    show(Conflicts.compared(file))
  }

  /** Gives the draft up for the version on disk. */
  async function reload(): Promise<void> {
    await waitForSave()
    // What is being given up must not be saved while the read is under way.
    disarm()
    const draftBefore = tab.draft
    const file = await read().catch((failure: unknown) => {
      if (isCurrent()) arm()
      throw failure
    })
    await waitForSave()
    if (!isCurrent()) return

    disarm()
    if (tab.dirty && tab.draft !== draftBefore) return show(Conflicts.editedWhileReloading(file))
    adopt(file)
    show(SaveStates.reloaded)
  }

  /** Saves the draft over the version that the conflict shows, and over no later one. */
  async function overwrite(): Promise<void> {
    const { remote } = state
    await waitForSave()
    if (!isCurrent() || remote?.path !== path || remote.read_only || isReadOnlyTab(tab)) return
    baseOn(remote.etag, { dirty: true })
    show(SaveStates.overwriting)
    await save()
  }

  return { state: () => state, arm, disarm, schedule, save, waitForSave, load, synchronise, compare, reload, overwrite }
}
