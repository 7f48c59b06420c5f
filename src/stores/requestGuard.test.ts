import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import type { AuthSession } from '@/services/api/account/session'
import { useAuthStore } from './auth'
import { useRequestGuard } from './requestGuard'

function openScreen() {
  setActivePinia(createPinia())
  const accountId = ref('a')
  const scope = effectScope()
  const guard = scope.run(() => useRequestGuard(() => accountId.value))!
  return { auth: useAuthStore(), accountId, scope, guard }
}

type Screen = ReturnType<typeof openScreen>

it.each<[string, (screen: Screen) => unknown, { load: boolean; action: boolean }]>([
  ['a newer load', ({ guard }) => guard.begin(), { load: false, action: true }],
  ['unmounting', ({ scope }) => scope.stop(), { load: false, action: false }],
  ['another user', ({ auth }) => (auth.session = { user: { id: 2 } } as AuthSession), { load: false, action: false }],
  [
    'leaving the scope and returning',
    ({ accountId }) => ['b', 'a'].forEach(id => (accountId.value = id)),
    { load: false, action: false },
  ],
])('after %s', (_, change, expected) => {
  const screen = openScreen()
  const [load, action] = [screen.guard.begin(), screen.guard.capture()]
  change(screen)
  expect({ load: load(), action: action() }).toEqual(expected)
})
