/** What comes from outside may lead to nothing but the web: no script, and no scheme that opens another app. */
export function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address)
}
