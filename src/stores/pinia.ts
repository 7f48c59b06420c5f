import { createPinia } from 'pinia'

/** The one store container. Boot code that runs before the app is mounted hands it to a store's accessor. */
export const pinia = createPinia()
