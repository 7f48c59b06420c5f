/** A scroll view ignores the position that it was given last, wherever the user has scrolled it since. */
export function freshScrollPosition(wanted: number, givenLast: number): number {
  return wanted === givenLast ? wanted + 0.1 : wanted
}
