import { ref, watch, type Ref } from 'vue'
import { readRawStorage, writeRawStorage } from '@/platform/storage'
import { attempt } from '@/utils/attempt'

const STORAGE_KEY = 'mirt.sidebar_collapsed'

const isCollapsed = ref(attempt(() => readRawStorage(STORAGE_KEY)) === '1')

watch(isCollapsed, collapsed => attempt(() => writeRawStorage(STORAGE_KEY, collapsed ? '1' : '0')))

/** The one writable flag of the app. It belongs to the device, so it outlives a sign-out. */
export function useSidebarCollapsed(): Ref<boolean> {
  return isCollapsed
}
