/*
 * Pins which failures reach the user in their own words and which give way to a fixed sentence, by
 * passing plain, engine and `ApiError` failures through the two text functions.
 */
import { expect, it } from 'vitest'
import { ApiError } from './apiError'
import { errorText, failureText } from './errorText'

it('tells our own failures, and never the words of the engine', () => {
  const bug = new TypeError("Cannot read properties of undefined (reading 'id')")
  expect([errorText(new Error('请先登录')), errorText(bug)]).toEqual(['请先登录', '请求失败，请重试'])
  expect(failureText(bug, '会话加载失败')).toBe('会话加载失败')
})

/**
 * The platform's words travel in the details, which are tested before the message: `request:fail
 * timeout` therefore reads as a time-out although the message only says that the request failed.
 */
const unanswered = (errMsg: string) => new ApiError(0, 'NETWORK_ERROR', 'Network request failed', { errMsg })

it.each([
  [unanswered('request:fail'), '网络连接失败，请检查网络后重试'],
  [unanswered('request:fail timeout'), '请求超时，请稍后重试'],
  [new ApiError(0, 'NETWORK_TIMEOUT', 'Network request timed out'), '请求超时，请稍后重试'],
  [new ApiError(502, 'HTTP_502', 'Request failed', '<html>'), '服务暂时不可用，请稍后重试'],
  [new Error('downloadFile:fail net::ERR_TIMED_OUT'), '请求超时，请稍后重试'],
  [new ApiError(409, 'moved', '任务已被修改'), '任务已被修改'],
])('shows %s as %s', (failure, text) => expect(errorText(failure)).toBe(text))
