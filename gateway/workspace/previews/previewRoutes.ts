/*
 * Turns a stored file into a preview reply, cut to the part that the client shows. The GET route
 * picks a reader by the file's extension and slices what it returns by offset and limit; the POST
 * route answers for one sheet of a workbook and leaves filtering, order and paging to sheetPage.
 * Both look the file up in the tree of the calling user and send its revision along with the
 * content.
 */
import { fieldsOf, integerField, invalid, textField } from '../../core/body'
import { Refusal } from '../../core/routes'
import { countParameter, type Area } from '../area'
import { extensionOf, ROOT } from '../fileTree'
import { readCsv, readDocument, readSlides, readWorkbook } from './readers'
import { sheetPage } from './sheetPage'

const ImageTypes = new Map(Object.entries({ png: 'png', jpg: 'jpeg', jpeg: 'jpeg', gif: 'gif', webp: 'webp' }))

/**
 * Whatever a reader throws on malformed bytes becomes one 415 refusal.
 */
function opened<Content>(read: (bytes: Buffer) => Content, bytes: Buffer): Content {
  try {
    return read(bytes)
  } catch {
    throw new Refusal(415, 'preview_failed', '文件已损坏，无法预览')
  }
}

function pageOf(format: string, bytes: Buffer, offset: number, limit: number) {
  const cut = <Item>(items: Item[]) => items.slice(offset, offset + limit)

  if (format === 'csv') {
    const [columns, ...rows] = readCsv(bytes.toString())
    // The first row is the header and stays out of the count: a file of three lines gives
    // total_rows 2.
    return { type: 'table', offset, limit, columns, rows: cut(rows), total_rows: rows.length }
  }
  if (format === 'docx') {
    const blocks = opened(readDocument, bytes)
    return { type: 'document', offset, limit, unit: 'block', total_units: blocks.length, blocks: cut(blocks) }
  }
  if (format === 'pptx') {
    const slides = opened(readSlides, bytes)
    // Offset and limit count slides here, not blocks, so the cut comes before flat(): a limit of 1
    // gives the whole of one slide.
    return { type: 'document', offset, limit, unit: 'slide', total_units: slides.length, blocks: cut(slides).flat() }
  }
  const imageType = ImageTypes.get(format)
  if (imageType) return { type: 'image', data_url: `data:image/${imageType};base64,${bytes.toString('base64')}` }
  return { type: format === 'pdf' ? 'pdf' : 'unsupported' }
}

/** One page of a file that is not plain text. */
export function servePreviews({ routes, filesOf }: Area): void {
  routes.add('GET', 'workspace/files/preview', ({ user, query }) => {
    const { path, bytes, revision } = filesOf(user.id).existingFile(query.get('path') ?? ROOT)
    const format = extensionOf(path)
    const page = pageOf(format, bytes, countParameter(query, 'offset', 0), countParameter(query, 'limit', 100))
    return { ...page, format, revision }
  })

  // The revision that a client sends may be out of date; it gets the current rows all the same.
  routes.add('POST', 'workspace/files/preview/sheet', ({ user, body }) => {
    const request = fieldsOf(body)
    const { bytes, revision } = filesOf(user.id).existingFile(textField(request, 'path', /\.xlsx?$/i))
    const book = opened(readWorkbook, bytes)
    const sheet_index = integerField(request, 'sheet')
    // Also catches a negative index, and must come before the rows are read below.
    if (!book[sheet_index]) throw invalid('sheet')
    const sheets = book.map(({ name }, index) => ({ index, name }))
    return {
      type: 'table',
      format: 'xlsx',
      sheet_index,
      sheets,
      revision,
      ...sheetPage(book[sheet_index].rows, request),
    }
  })
}
