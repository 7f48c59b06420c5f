import { ref } from 'vue'

/** What AppPictureHost shows on the web. Elsewhere the platform's own viewer does, and this stays empty. */
export const shownPicture = ref<{ source: string; name: string } | null>(null)
