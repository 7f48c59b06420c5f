import { computed, onScopeDispose, reactive, ref } from 'vue'
import type { Context } from '../core/context'

export type Connection = ReturnType<typeof useConnection>

export function useConnection({ onRealtimeState }: Context) {
  const state = ref('')
  onScopeDispose(onRealtimeState(changed => (state.value = changed)))

  const isUp = computed(() => state.value === 'connected')
  return reactive({ isUp, isDown: computed(() => !isUp.value && state.value !== 'connecting') })
}
