/** On iOS the chart draws into a buffer that reaches the screen only when it is committed. */
import { onNextFrame } from '@/platform/screen/frame'
import { isRecord } from '@/utils/values'
import type { Chart } from '../chartOption'

export type NativeCanvasCommitter = ReturnType<typeof createNativeCanvasCommitter>

interface BufferedContext {
  draw(keepsPicture: boolean, done: (result: unknown) => void): void
}

interface LayeredPainter {
  getLayers(): Record<string, { ctx?: Partial<BufferedContext> }>
}

/** The failure that the answer to a `draw` carries, if any. */
function nativeDrawError(result: unknown): Error | undefined {
  if (result instanceof Error) return result
  if (!isRecord(result)) return undefined
  const message = String(result.errMsg ?? '')
  const code = Number(result.errCode ?? 0)
  const hasFailed = /fail|error/i.test(message) || (Number.isFinite(code) && code !== 0)
  return hasFailed ? new Error(message || `The canvas answered with code ${code}.`) : undefined
}

/** Commits after every render: at most once a frame, and one commit at a time. A failure stops it for good. */
export function createNativeCanvasCommitter(chart: Chart, onCommit: () => void, onFailure: (error: unknown) => void) {
  const renderer = chart.getZr()
  let isStopped = false
  let isCommitting = false
  let isDirty = false
  let cancelCommit: (() => void) | undefined
  let cancelFlush: (() => void) | undefined

  function stop() {
    if (isStopped) return
    isStopped = true
    cancelCommit?.()
    cancelFlush?.()
    chart.off('rendered', noteRender)
  }

  function fail(error: unknown) {
    if (isStopped) return
    stop()
    onFailure(error)
  }

  function nextFrameOrFail(step: () => void) {
    return onNextFrame(() => {
      try {
        step()
      } catch (error) {
        fail(error)
      }
    })
  }

  function scheduleCommit() {
    if (!isStopped && !isCommitting && isDirty) cancelCommit ??= nextFrameOrFail(commit)
  }

  function noteRender() {
    isDirty = true
    cancelFlush?.()
    scheduleCommit()
  }

  function commit() {
    cancelCommit = undefined
    isDirty = false
    const layers = Object.values((renderer.painter as unknown as LayeredPainter).getLayers())
    const waiting = new Set(layers.map(layer => layer.ctx).filter((ctx): ctx is BufferedContext => !!ctx?.draw))
    if (waiting.size === 0) throw new Error('The chart has no canvas to commit.')

    function noteAnswer(context: BufferedContext, result: unknown) {
      if (isStopped || !waiting.delete(context)) return
      const error = nativeDrawError(result)
      if (error) return fail(error)
      if (waiting.size > 0) return
      isCommitting = false
      onCommit()
      scheduleCommit()
    }

    isCommitting = true
    for (const context of [...waiting]) {
      if (!isStopped) context.draw(true, result => noteAnswer(context, result))
    }
  }

  /** Call after changing the chart: makes sure that a render, and so a commit, follows. */
  function afterMutation() {
    if (isStopped) return
    cancelFlush?.()
    cancelFlush = nextFrameOrFail(() => renderer.flush())
  }

  chart.on('rendered', noteRender)
  return { afterMutation, stop }
}
