let reloadedAddress = ''

/** Call it before the router exists, which numbers every entry of the history. A link opened anew has none yet. */
export function noteReload(): void {
  if (history.state) reloadedAddress = location.hash
}

/** Whether the user has been at this address before, in this browser tab, and may have moved on from what it asks. */
export const isReloaded = () => reloadedAddress !== '' && reloadedAddress === location.hash
