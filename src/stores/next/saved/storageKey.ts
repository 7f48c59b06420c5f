const API_BASE_PATTERN = /^https?:\/\/[A-Za-z0-9.-]+(:\d{1,5})?(\/[^\s@?#\\]*)?$/

/** "https://host", "https://host/" and "https://host/api" name the same gateway. */
export function normalizeApiBase(apiBaseUrl: string): string {
  return apiBaseUrl.replace(/\/+$/, '').replace(/\/api$/, '')
}

/** Followed by the user id. */
export function workspacePrefix(apiBaseUrl: string): string {
  return `mirt.next.workspace.v1:${encodeURIComponent(normalizeApiBase(apiBaseUrl))}:`
}

/** One record for each user and gateway. Null when either is malformed: then nothing is stored at all. */
export function workspaceStorageKey(userId: string, apiBaseUrl: string): string | null {
  if (!/^[1-9]\d{0,31}$/.test(userId)) return null
  if (apiBaseUrl.length > 512 || !API_BASE_PATTERN.test(apiBaseUrl)) return null
  return workspacePrefix(apiBaseUrl) + userId
}

/** Of the records that browser tabs keep beside the one under this key. */
export function asidePrefix(recordKey: string): string {
  return `${recordKey}:tab:`
}

/** Of the conversation that a browser tab shows, in the tab's own storage. */
export function ownSessionKey(recordKey: string): string {
  return `${recordKey}:session`
}
