import { computed, ref, watch, type Ref } from 'vue'
import { readRawStorage, writeRawStorage } from '@/platform/storage'
import { attempt } from '@/utils/attempt'

const STORAGE_KEY = 'mirt.sidebar_collapsed'

const wantsRail = ref(attempt(() => readRawStorage(STORAGE_KEY)) === '1')
const isMakingRoom = ref(false)
const isCollapsed = computed({
  get: () => wantsRail.value || isMakingRoom.value,
  set(collapsed) {
    wantsRail.value = collapsed
    isMakingRoom.value = false
  },
})

watch(wantsRail, collapsed => attempt(() => writeRawStorage(STORAGE_KEY, collapsed ? '1' : '0')))

/** The one writable flag of the app. It belongs to the device, so it outlives a sign-out. */
export function useSidebarCollapsed(): Ref<boolean> {
  return isCollapsed
}

/** Folds the sidebar for a while, without changing what the user chose. */
export function foldSidebarForRoom(needsRoom: boolean): void {
  isMakingRoom.value = needsRoom
}
