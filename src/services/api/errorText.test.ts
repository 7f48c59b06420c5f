import { expect, it } from 'vitest'
import { errorText, failureText } from './errorText'

it('tells our own failures, and never the words of the engine', () => {
  const bug = new TypeError("Cannot read properties of undefined (reading 'id')")
  expect([errorText(new Error('请先登录')), errorText(bug)]).toEqual(['请先登录', '请求失败，请重试'])
  expect(failureText(bug, '会话加载失败')).toBe('会话加载失败')
})
