/*
 * Checks which sentence runErrorMessage picks for a failed run from its code, its own text and the
 * caller's flag.
 */
import { expect, it } from 'vitest'
import { GenericFailureMessage, runErrorMessage } from './runErrorMessages'

const notStarted = '工作区执行校验超时，本轮未启动，请稍后重试。'

// Every object inherits toString, so that code must not match a table entry; the number 500 counts
// as no code.
it.each([
  [{ error_code: 'WORKSPACE_EXECUTION_TIMEOUT', error: notStarted }, false, notStarted],
  [{ error_code: 'WORKSPACE_EXECUTION_TIMEOUT', error: 'x' }, true, '工作区执行校验持续超时，本轮已停止，请稍后重试。'],
  [{ error_code: 'model_rate_limited' }, false, '模型服务请求过多，请稍后重试。'],
  [{ error_code: 'toString', error: 'Traceback' }, true, GenericFailureMessage],
  [{ error_code: 500, error: ' own ' }, true, ' own '],
  [{ error: 'own' }, false, GenericFailureMessage],
  [{ error: ' ' }, true, GenericFailureMessage],
])('words the failed run %j (own text allowed: %s)', (run, allowRunText, message) => {
  expect(runErrorMessage(run, allowRunText)).toBe(message)
})
