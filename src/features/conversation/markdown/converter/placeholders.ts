const START = '\uE000'
const END = '\uE001'

/**
 * Stands in for stretches of a text that later rules must not touch. A placeholder holds only letters, digits and two
 * private-use characters, which no markdown rule changes, so sets with different words can be nested.
 */
export class Placeholders<Item> {
  private readonly items: (Item | undefined)[] = []
  private readonly marker: string

  constructor(word: string, text: string) {
    // Counted rather than lengthened: a hostile text could make every placeholder as long as itself.
    const taken = new Set(text.includes(START) ? text.match(new RegExp(`${START}${word}\\d+x`, 'g')) : [])
    let variant = 0
    while (taken.has(`${START}${word}${variant}x`)) variant++
    this.marker = `${START}${word}${variant}x`
  }

  hold(item: Item): string {
    return `${this.marker}${this.items.push(item) - 1}${END}`
  }

  /** Walks the text: `onItem` hears each held item, once at most, and `onText` what stands around them. */
  release(text: string, onText: (stretch: string) => void, onItem: (item: Item) => void): void {
    const [first, ...pieces] = text.split(this.marker)
    onText(first)
    for (const piece of pieces) {
      const end = piece.indexOf(END)
      const index = Number(piece.slice(0, Math.max(0, end)) || NaN)
      const item = this.items[index]
      if (item !== undefined) {
        this.items[index] = undefined
        onItem(item)
      }
      onText(piece.slice(end + 1))
    }
  }

  restore(text: string, write: (item: Item) => string): string {
    let restored = ''
    this.release(
      text,
      stretch => (restored += stretch),
      item => (restored += write(item)),
    )
    return restored
  }
}
