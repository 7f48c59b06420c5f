/** Only the web reloads a page: see the twin of this file. */
export const isReloaded = () => false

export function noteFollowedLink(): void {}
