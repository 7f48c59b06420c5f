import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { errorText, failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { Schedule, SchedulePayload } from '@/services/api/records/schedules'
import type { SectionVisit } from '@/stores/sectionVisit'
import { fetchPreviewTimes } from '../scheduleReplies'
import { newScheduleRequestId } from '../scheduleRequestId'
import type { TaskList } from '../tasks/useTaskList'
import type { ScheduleChanges } from '../useScheduleChanges'
import { defaultScheduleForm, scheduleToForm, type ScheduleForm } from './scheduleForm'
import {
  contentOf,
  scheduleFormToPayload,
  validateScheduleForm,
  type CheckedField,
  type FieldMessages,
} from './schedulePayload'

/** The dialog in which a task is created or edited. */
export function useScheduleEditor(visit: SectionVisit, changes: ScheduleChanges, list: TaskList) {
  const previewGuard = visit.createGuard()
  const isOpen = ref(false)
  /** The task as it was last read; null for a new one. */
  const edited = shallowRef<Schedule | null>(null)
  const form = shallowRef<Readonly<ScheduleForm>>(defaultScheduleForm)
  const previewTimes = shallowRef<string[]>([])
  const isPreviewing = ref(false)
  /** A count, so that each attempt checks the start against the clock again. */
  const attemptCount = ref(0)
  const leftFields = shallowRef<CheckedField[]>([])
  /** By content. Kept until the outcome is known, so that creating again after a lost reply makes no second task. */
  const creationIds = new Map<string, string>()

  const messages = computed((): FieldMessages => {
    const all = validateScheduleForm(form.value)
    return attemptCount.value > 0 ? all : Object.fromEntries(leftFields.value.map(field => [field, all[field]]))
  })

  function dropPreview() {
    previewGuard.cancel()
    isPreviewing.value = false
    previewTimes.value = []
  }

  function reset() {
    isOpen.value = false
    edited.value = null
    form.value = defaultScheduleForm
    attemptCount.value = 0
    leftFields.value = []
    dropPreview()
  }

  function open(task: Schedule | null) {
    if (changes.isBusy) return
    reset()
    changes.notice = ''
    changes.error = ''
    try {
      if (task) form.value = scheduleToForm(task)
      edited.value = task
      isOpen.value = true
    } catch (failure) {
      changes.error = errorText(failure)
    }
  }

  function close() {
    if (changes.isBusy) return
    if (attemptCount.value > 0) {
      // A save that seemed to fail may have gone through. The list tells; the error would invite another try.
      changes.error = ''
      void list.load()
    }
    reset()
  }

  function change(fields: Partial<ScheduleForm>) {
    form.value = { ...form.value, ...fields }
    changes.error = ''
    dropPreview()
  }

  function leave(field: CheckedField) {
    if (!leftFields.value.includes(field)) leftFields.value = [...leftFields.value, field]
  }

  function isSubmittable(): boolean {
    attemptCount.value++
    return Object.keys(messages.value).length === 0
  }

  async function preview(): Promise<void> {
    if (!isSubmittable()) return
    const isWanted = previewGuard.begin()
    previewTimes.value = []
    changes.error = ''
    changes.notice = ''
    isPreviewing.value = true
    try {
      const times = await fetchPreviewTimes(scheduleFormToPayload(form.value))
      if (!isWanted()) return
      previewTimes.value = times
      if (times.length === 0) changes.notice = '服务端暂未返回可预览的执行时间'
    } catch (failure) {
      if (isWanted()) changes.error = failureText(failure, '预览失败，请检查排程设置。')
    } finally {
      if (isWanted()) isPreviewing.value = false
    }
  }

  async function create(payload: SchedulePayload): Promise<void> {
    const content = contentOf(payload)
    const requestId = creationIds.get(content) ?? newScheduleRequestId()
    creationIds.set(content, requestId)
    await GatewayApi.schedules.create({ ...payload, client_request_id: requestId })
    creationIds.delete(content)
  }

  async function update(task: Schedule, payload: SchedulePayload): Promise<void> {
    try {
      await GatewayApi.schedules.update(task.id, { ...payload, expected_version: task.version })
    } catch (failure) {
      const stored = await list.findAfterConflict(task.id, failure)
      if (!stored) throw failure
      // An earlier save has gone through, and only its reply was lost.
      if (contentOf(stored) === contentOf(payload)) return
      edited.value = stored
      throw new Error('任务已有其他改动，再次保存将以这里的内容为准')
    }
  }

  async function save(): Promise<void> {
    if (!isSubmittable()) return
    await changes.run(async isWanted => {
      const sentForm = form.value
      const payload = scheduleFormToPayload(sentForm)
      await (edited.value ? update(edited.value, payload) : create(payload))
      if (!isWanted()) return

      // The native app reports keystrokes late, so one may arrive after the fields were locked.
      const isUnchanged = JSON.stringify(form.value) === JSON.stringify(sentForm)
      changes.notice = isUnchanged ? '任务已保存' : '此前设置已保存，当前新修改尚未保存'
      if (isUnchanged) reset()
      await list.load()
      if (isUnchanged || !isWanted()) return

      // The next save changes this task: it neither makes a second one nor conflicts with this save.
      const isSaved = (task: Schedule) =>
        edited.value ? task.id === edited.value.id : contentOf(task) === contentOf(payload)
      edited.value = list.tasks.find(isSaved) ?? edited.value
    })
  }

  visit.onEnd(() => (isPreviewing.value = false))
  visit.onAccountChange(() => {
    reset()
    creationIds.clear()
  })

  // What the user finds in the list has been created: asking for the same once more means another task.
  watch(
    () => list.tasks,
    tasks => isOpen.value || tasks.forEach(task => creationIds.delete(contentOf(task))),
  )

  const state = { isOpen, edited, form, messages, attemptCount, previewTimes, isPreviewing }
  return reactive({ ...state, open, close, change, leave, preview, save })
}
