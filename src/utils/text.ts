/** Stands for a value that is not known. Never a zero. */
export const NO_VALUE = '—'

/** At most `maxUnits` UTF-16 units of the text. A cut through an emoji drops the half that is left. */
export function cutText(text: string, maxUnits: number): string {
  // A field with a length limit may have made the cut already, so a text of exactly that length is looked at too.
  return text.length < maxUnits ? text : text.slice(0, maxUnits).replace(/[\ud800-\udbff]$/, '')
}

export const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Puts commas into the first run of digits, which is the whole part of a numeral. */
export function groupThousands(numeral: string): string {
  return numeral.replace(/\d+/, digits => {
    const head = digits.length % 3 || 3
    return digits.slice(0, head) + digits.slice(head).replace(/\d{3}/g, ',$&')
  })
}
