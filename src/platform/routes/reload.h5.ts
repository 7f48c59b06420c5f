import { attempt } from '@/utils/attempt'

/** Of the link that this browser tab has followed last. */
const FOLLOWED_KEY = 'mirt.followed-address'

let reloadedAddress = ''

/**
 * Call it before the router exists, which numbers every entry of the history. A link opened anew has none yet, and one
 * that Back leads to, or whose page was reloaded before it had started, is still to be followed.
 */
export function noteReload(): void {
  attempt(() => {
    const isFollowed = history.state && sessionStorage.getItem(FOLLOWED_KEY) === location.hash
    if (isFollowed) reloadedAddress = location.hash
    else sessionStorage.removeItem(FOLLOWED_KEY)
  })
}

export function noteFollowedLink(): void {
  attempt(() => sessionStorage.setItem(FOLLOWED_KEY, location.hash))
}

/** Whether the user has been at this address before, in this browser tab, and may have moved on from what it asks. */
export const isReloaded = () => reloadedAddress !== '' && reloadedAddress === location.hash
