/** The rules of one section over the real stores and the local gateway with its sample data, without anything drawn. */
import { mount } from '@vue/test-utils'
import { afterEach } from 'vitest'
import { defineComponent } from 'vue'
import { useAuthStore } from '@/stores/auth'
import type { PageId } from '@/stores/next/types'
import { sessionFor } from './gateway'
import { useNextRig } from './nextStore'

/** Call it once at the top of a test file. */
export function useSectionRig() {
  const { gateway, launch } = useNextRig({ sampleData: true })
  let unmount: (() => void) | undefined

  /** Runs `create` as the setup of a mounted component, for user 1001 on this page. */
  async function open<Screen>(page: PageId, create: () => Screen) {
    const next = launch()
    const auth = useAuthStore()
    auth.session = sessionFor(gateway)
    await next.initialize('1001')
    next.showPage(page)

    let screen!: Screen
    const host = mount(defineComponent({ setup: () => void (screen = create()), render: () => null }))
    unmount = () => host.unmount()
    return { screen, next, auth }
  }

  afterEach(() => {
    unmount?.()
    unmount = undefined
  })

  return { gateway, open }
}
