/** Reads the text out of tables and office files, as far as a preview of plain ones needs it. */
import { unzip } from '../zip'

export type Cell = string | number

interface Sheet {
  name: string
  rows: Cell[][]
}

export interface Block {
  type: 'paragraph' | 'table'
  text?: string
  level?: number
  list?: boolean
  rows?: Cell[][]
}

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

/** Whole elements with this tag, which must not nest. */
const elements = (xml: string, tag: string): string[] =>
  xml.match(new RegExp(`<(${tag})(?: [^>]*?)?(?:/>|>[^]*?</\\1>)`, 'g')) ?? []
const attribute = (element: string, name: string) => new RegExp(`^[^>]* ${name}="([^"]*)"`).exec(element)?.[1] ?? ''
const unescaped = (text: string) => text.replace(/&(lt|gt|amp|quot|apos);/g, (_, name: string) => ENTITIES[name])
/**
 * Tags go before entities are unescaped; otherwise an escaped angle bracket in the text would be
 * stripped as a tag.
 */
const textOf = (xml: string, tag: string) =>
  unescaped(
    elements(xml, tag)
      .join('')
      .replace(/<[^>]*>/g, ''),
  )

function partsOf(bytes: Buffer) {
  const parts = unzip(bytes)
  return (name: string) => parts.get(name)?.toString() ?? ''
}

/**
 * Quoted fields may hold commas, line breaks and doubled quotes. The closing newline is cut first,
 * since it would otherwise add an empty row.
 */
export function readCsv(text: string): string[][] {
  const rows: string[][] = [[]]
  for (const [, quoted, plain, end] of text
    .replace(/^\uFEFF|\r?\n$/g, '')
    .matchAll(/(?:"((?:[^"]|"")*)"|([^,\r\n]*))(,|\r\n?|\n|$)/g)) {
    rows[rows.length - 1].push(quoted?.replace(/""/g, '"') ?? plain)
    // The pattern also matches the empty string at the end, so without this break the text a,b
    // would gain a third, empty field.
    if (end === '') break
    if (end !== ',') rows.push([])
  }
  return rows
}

export function readWorkbook(bytes: Buffer): Sheet[] {
  const part = partsOf(bytes)
  const sharedTexts = elements(part('xl/sharedStrings.xml'), 'si').map(item => textOf(item, 't'))

  function cellsOf(row: string): Cell[] {
    const cells: Cell[] = []
    for (const cell of elements(row, 'c')) {
      const letters = attribute(cell, 'r').replace(/\d/g, '')
      // Column letters are digits in base 26 that start at 1: AB gives 1 * 26 + 2 = 28, less 1 is
      // index 27.
      const column = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
      const [type, value] = [attribute(cell, 't'), textOf(cell, 'v|t')]
      // An empty value stays text, because Number('') would show it as 0.
      const isNumber = value !== '' && (type === '' || type === 'n')
      cells[letters ? column : cells.length] =
        type === 's' ? sharedTexts[Number(value)] : isNumber ? Number(value) : value
    }
    // Skipped columns leave holes in the array; Array.from visits them, where map would not, and
    // fills them with ''.
    return Array.from(cells, cell => cell ?? '')
  }

  // The sheets are matched to their parts by place in the list, not by relationship id: the second
  // one is read from sheet2.xml.
  return elements(part('xl/workbook.xml'), 'sheet').map((sheet, index) => ({
    name: unescaped(attribute(sheet, 'name')),
    rows: elements(part(`xl/worksheets/sheet${index + 1}.xml`), 'row').map(cellsOf),
  }))
}

export function readDocument(bytes: Buffer): Block[] {
  // Matching resumes after a whole table, so paragraphs inside its cells are not listed a second
  // time.
  return elements(partsOf(bytes)('word/document.xml'), 'w:tbl|w:p').map(element => {
    if (element.startsWith('<w:tbl')) {
      const rows = elements(element, 'w:tr').map(row => elements(row, 'w:tc').map(cell => textOf(cell, 'w:t')))
      return { type: 'table', rows }
    }
    // Sizes are in half-points, so two digits from 30 up mean 15 points or more. A heading of any
    // depth becomes level 1.
    const level = /<w:(pStyle w:val="(Heading|Title)|sz w:val="[3-9]\d")/.test(element) ? 1 : undefined
    return { type: 'paragraph', text: textOf(element, 'w:t'), level, list: element.includes('<w:numPr>') }
  })
}

/** The first paragraph of a slide counts as its title. */
export function readSlides(bytes: Buffer): Block[][] {
  const part = partsOf(bytes)
  return elements(part('ppt/presentation.xml'), 'p:sldId').map((_, index) =>
    elements(part(`ppt/slides/slide${index + 1}.xml`), 'a:p').map((paragraph, place) => ({
      type: 'paragraph',
      text: textOf(paragraph, 'a:t'),
      ...(place === 0 ? { level: 1 } : { list: true }),
    })),
  )
}
