/*
 * Builds a one-sheet spreadsheet file from rows of texts and numbers. The XML parts are written as
 * strings and zipped under fixed names. They refer to each other by those names and by a
 * relationship id, so renaming a part means changing its content type and its relationship as
 * well.
 */
import { Bytes } from '../../core/routes'
import { zip } from '../../workspace/zip'

const SCHEMAS = 'http://schemas.openxmlformats.org'
const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

const xml = (body: string) => `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${body}`

/**
 * Each relationship part holds a single entry, so the id can be fixed; the workbook's r:id must
 * equal it.
 */
const relationship = (type: string, target: string) =>
  xml(`<Relationships xmlns="${SCHEMAS}/package/2006/relationships">
<Relationship Id="rId1" Type="${SCHEMAS}/officeDocument/2006/relationships/${type}" Target="${target}"/>
</Relationships>`)

/**
 * Texts stand inline in their cells, which spares the file a separate table of shared strings.
 */
const cell = (value: string | number) =>
  typeof value === 'number' ? `<c><v>${value}</v></c>` : `<c t="inlineStr"><is><t>${value}</t></is></c>`

/** The least that opens as a spreadsheet of one sheet. Texts are not escaped: pass none that a user wrote. */
export function workbook(sheetName: string, rows: (string | number)[][]): Bytes {
  const types = xml(`<Types xmlns="${SCHEMAS}/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Override PartName="/xl/workbook.xml" ContentType="${SHEET_TYPE}.sheet.main+xml"/>
<Override PartName="/xl/sheet.xml" ContentType="${SHEET_TYPE}.worksheet+xml"/>
</Types>`)
  const book = xml(`<workbook xmlns="${SCHEMAS}/spreadsheetml/2006/main">
<sheets><sheet xmlns:r="${SCHEMAS}/officeDocument/2006/relationships" name="${sheetName}" sheetId="1" r:id="rId1"/></sheets>
</workbook>`)
  const sheet = xml(`<worksheet xmlns="${SCHEMAS}/spreadsheetml/2006/main">
<sheetData>${rows.map(row => `<row>${row.map(cell).join('')}</row>`).join('')}</sheetData>
</worksheet>`)

  // Targets are relative to the folder that owns the relationships: "xl/workbook.xml" from the
  // root, but plain "sheet.xml" from within xl.
  const file = zip([
    ['[Content_Types].xml', types],
    ['_rels/.rels', relationship('officeDocument', 'xl/workbook.xml')],
    ['xl/workbook.xml', book],
    ['xl/_rels/workbook.xml.rels', relationship('worksheet', 'sheet.xml')],
    ['xl/sheet.xml', sheet],
  ])
  return new Bytes(`${SHEET_TYPE}.sheet`, file)
}
