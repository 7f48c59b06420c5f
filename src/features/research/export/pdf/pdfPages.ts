import { textOperations } from './pdfText'

export const LEFT_MARGIN = 42
export const LINE_HEIGHT = 17
const TOP = 790
const LOWEST_LINE = 55
const TITLE_PIECES = /.{1,32}/gu
const BODY_PIECES = /.{1,45}/gu

/** The A4 pages of a report while they are written. Measures are points from the bottom left corner. */
export class PdfPages {
  /** The baseline of the next line. */
  y = TOP
  private readonly pages: string[][] = []

  constructor(private readonly title: string) {
    this.startPage()
  }

  /** Adds one line of drawing operators to the last page. */
  draw(operators: string): void {
    this.pages[this.pages.length - 1].push(operators)
  }

  drawText(text: string, size: number, x = LEFT_MARGIN, y = this.y): void {
    for (const operation of textOperations(text, size, x, y)) this.draw(operation)
  }

  /** Wraps the text, and turns the page when it is full. A tab has no glyph and would print as a box. */
  writeLine(text: string): void {
    for (const piece of text
      .replace(/\t/g, '    ')
      .split(/\r?\n/)
      .flatMap(line => line.match(BODY_PIECES) ?? [''])) {
      this.startPageBelow(LOWEST_LINE)
      this.drawText(piece, 10)
      this.y -= LINE_HEIGHT
    }
  }

  startPageBelow(lowestY: number): void {
    if (this.y < lowestY) this.startPage()
  }

  streams(): string[] {
    return this.pages.map(lines => `${lines.join('\n')}\n`)
  }

  private startPage(): void {
    this.pages.push([])
    this.y = TOP
    this.drawText('MIRT · 研究报告', 18)
    this.y -= 28
    for (const piece of this.title.match(TITLE_PIECES) ?? ['']) {
      this.drawText(piece, 14)
      this.y -= 22
    }
    this.y -= 8
  }
}
