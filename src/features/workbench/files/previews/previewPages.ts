/*
 * Turns preview replies into what the panel displays: pager text and offsets, table columns with
 * row numbers, and picture sources that match a fixed pattern. Page sizes come from the reply's
 * limit or else from the file format.
 */
import type { FilePreview } from '@/services/api/records/workspaceFiles'
import { ownValue } from '@/utils/values'

const USUAL_PAGE_SIZE = 100
const PAGE_SIZES: Record<string, number> = { pptx: 1, docx: 20 }
const UNIT_NAMES: Record<string, string> = { slide: '幻灯片', block: '文档段落' }
const PICTURE_ADDRESS = /^data:image\/(png|jpeg|gif|webp);base64,[A-Za-z0-9+/=]+$/

const pageSizeOfFormat = (format = '') => ownValue(PAGE_SIZES, format) ?? USUAL_PAGE_SIZE

export const isSpreadsheetPath = (path: string) => /\.xlsx?$/i.test(path)
export const pageSizeOfPath = (path: string) => pageSizeOfFormat(/\.(\w+)$/.exec(path)?.[1].toLowerCase())

/** Empty for anything but the bytes of a plain picture: no script in an SVG, no call to another host. */
export const pictureSource = (address = '') => (PICTURE_ADDRESS.test(address) ? address : '')

/** Null for a preview that has no pages. */
export function pagerOf(preview: FilePreview, offset: number) {
  const isDocument = preview.type === 'document'
  if (!isDocument && preview.type !== 'table') return null

  // Keeps the step at one or more, so that a limit of 0 cannot leave the next page at the same
  // offset.
  const size = Math.max(1, preview.limit ?? pageSizeOfFormat(preview.format))
  const total = (isDocument ? preview.total_units : preview.total_rows) ?? 0
  const unit = ownValue(UNIT_NAMES, preview.unit ?? '') ?? '记录'
  // A docx at offset 20 with 45 units and no limit reads 21–40 / 45 and goes on to 40. A table
  // without a total relies on truncated.
  return {
    text: `${unit} ${total ? offset + 1 : 0}–${Math.min(offset + size, total)} / ${total}`,
    hasPrevious: offset > 0,
    hasNext: isDocument || total > 0 ? offset + size < total : preview.truncated,
    previousOffset: Math.max(0, offset - size),
    nextOffset: offset + size,
  }
}

export function tableOf({ columns, rows, row_numbers }: FilePreview) {
  if (!rows) return null
  if (!row_numbers) return { columns, rows }
  return { columns: ['行号', ...columns], rows: rows.map((row, index) => [row_numbers[index], ...row]) }
}
