/** At most `maxUnits` UTF-16 units of the text. A cut through an emoji drops the half that is left. */
export function cutText(text: string, maxUnits: number): string {
  // A field with a length limit may have made the cut already, so a text of exactly that length is looked at too.
  return text.length < maxUnits ? text : text.slice(0, maxUnits).replace(/[\ud800-\udbff]$/, '')
}
