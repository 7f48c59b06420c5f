/*
 * Pins which pairs of settings yield a socket address and which are refused with a message for the
 * user.
 */
import { expect, it } from 'vitest'
import { realtimeAddress } from './address'

it.each([
  ['wss://h/x/api/mobile/ws/', 'https://other', 'wss://h/x/api/mobile/ws'],
  ['', 'https://h/x/api//', 'wss://h/x/api/mobile/ws'],
  ['', 'http://127.0.0.1:8080', 'ws://127.0.0.1:8080/api/mobile/ws'],
])('takes %j and %j to %s', (wsUrl, apiBaseUrl, address) => {
  expect(realtimeAddress({ wsUrl, apiBaseUrl })).toBe(address)
})

// A filled socket setting is judged alone, even beside a good API base. The last two rows leave it
// empty, so the API base is what fails.
it.each([
  ['https://h/api/mobile/ws', 'https://h', '移动端 WS 地址必须指向新版 /api/mobile/ws'],
  ['wss://h/ws', 'https://h', '移动端 WS 地址必须指向新版 /api/mobile/ws'],
  ['wss://user@h/api/mobile/ws', 'https://h', '移动端 WS 地址必须指向新版 /api/mobile/ws'],
  ['', '/api', '缺少有效的新版服务地址'],
  ['', 'https://h?x=1', '缺少有效的新版服务地址'],
])('refuses %j with %j', (wsUrl, apiBaseUrl, message) => {
  expect(() => realtimeAddress({ wsUrl, apiBaseUrl })).toThrow(message)
})
