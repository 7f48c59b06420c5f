/** "#RRGGBB" as three shares of 1. */
export function colorOperands(color: string): string {
  return [1, 3, 5].map(start => (parseInt(color.slice(start, start + 2), 16) / 255).toFixed(3)).join(' ')
}
