import type { App } from 'vue'
import { ignore } from '@/utils/attempt'

/** Only the web build has something to mend: see the twin of this file. */
export const installWebMends: (app: App) => void = ignore
