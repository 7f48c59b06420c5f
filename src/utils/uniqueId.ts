let count = 0

/** An element id that no other instance of the component has. */
export function uniqueId(prefix: string): string {
  return `${prefix}-${++count}`
}
