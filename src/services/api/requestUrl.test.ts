/*
 * Runs resolveRequestUrl against a mocked configuration that is reset before each test, covering
 * refused paths, the choice of base address and an unusable origin.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { resolveRequestUrl } from './requestUrl'

/**
 * Vitest lifts vi.mock above the imports, so the object its factory returns must be hoisted too;
 * the tests then change it in place.
 */
const AppConfig = vi.hoisted(() => ({}))
vi.mock('@/platform/config', () => ({ AppConfig }))
beforeEach(
  () => void Object.assign(AppConfig, { apiBaseUrl: 'https://a.test/mirt', gatewayOrigin: '', authOrigin: '' }),
)

it.each([
  'api/models',
  '//evil.test/api',
  '/api/x?a=1&TOKEN=1',
  '/api/x?%61ccess_token',
  '/api/x?%zz=1',
  '/api/sessions/../user/config',
  '/api/sessions/%2E%2e/turns',
  '/api/sessions/.?limit=1',
  '/api/sessions\\..\\user',
  '/api/sessions/.\t./user',
])('refuses %j', path => expect(() => resolveRequestUrl(path)).toThrow('请求地址不安全'))

// A base ending in /api loses that ending when the path is /api/x, but /apiary only shares the
// prefix, so there /api stays.
it.each([
  [{}, 'api', '/api/x?tokens=1&path=a/../b', 'https://a.test/mirt/api/x?tokens=1&path=a/../b'],
  [{ apiBaseUrl: 'https://a.test/api' }, 'api', '/api/x', 'https://a.test/api/x'],
  [{ apiBaseUrl: 'https://a.test/api' }, 'api', '/apiary', 'https://a.test/api/apiary'],
  [{}, 'auth', '/x', 'https://a.test/x'],
  [{ gatewayOrigin: 'HTTP://G.test:81/path' }, 'auth', '/x', 'http://G.test:81/x'],
  [{ authOrigin: 'https://u.test' }, 'gateway', '/x', 'https://a.test/x'],
] as const)('with %j sends %s %s to %s', (settings, target, path, url) => {
  Object.assign(AppConfig, settings)
  expect(resolveRequestUrl(path, target)).toBe(url)
})

it('does not fall back to the gateway when the account origin is unusable', () => {
  Object.assign(AppConfig, { authOrigin: 'https://user@u.test' })
  expect(() => resolveRequestUrl('/x', 'auth')).toThrow('缺少有效的服务地址')
})
