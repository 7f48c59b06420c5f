/** A bare workbook and a bare slide deck. No text is escaped. */
import type { Cell } from '../previews/readers'
import { zip, type ZipEntry } from '../zip'
import { OPEN_XML } from './documents'

export const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/**
 * Serves both as the start of relationship types and as the namespace of the r prefix.
 */
const RELATIONS = `${OPEN_XML}/officeDocument/2006/relationships`

/**
 * What differs between a workbook and a deck; pack adds what both share, the content types and the
 * relationships.
 */
interface Package {
  folder: string
  family: string
  /** The main part, which names its children by the ids "rId1", "rId2" and so on. */
  main: { name: string; type: string; xml: string }
  /**
   * Parts are numbered from 1 in the order of xmls. The type goes into both the content type and
   * the relationship type.
   */
  children: { folder: string; name: string; type: string; xmls: string[] }
}

/**
 * Ids follow the place in targets, so the main part must list its children in the same order.
 */
function relations(targets: string[], type: string): string {
  const all = targets.map(
    (target, index) => `<Relationship Id="rId${index + 1}" Type="${RELATIONS}/${type}" Target="${target}"/>`,
  )
  return `<Relationships xmlns="${OPEN_XML}/package/2006/relationships">${all.join('')}</Relationships>`
}

function pack({ folder, family, main, children }: Package): Buffer {
  // These names are relative to the folder, as relationship targets need; the content types and
  // the archive paths put the folder in front, as in xl/worksheets/sheet1.xml.
  const childNames = children.xmls.map((_, index) => `${children.folder}/${children.name}${index + 1}.xml`)
  const override = (name: string, type: string) =>
    `<Override PartName="/${folder}/${name}" ContentType="application/vnd.openxmlformats-officedocument.${family}.${type}+xml"/>`
  const types = `<Types xmlns="${OPEN_XML}/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    ${override(main.name, main.type)}${childNames.map(name => override(name, children.type)).join('')}
  </Types>`
  return zip([
    ['[Content_Types].xml', types],
    ['_rels/.rels', relations([`${folder}/${main.name}`], 'officeDocument')],
    [`${folder}/${main.name}`, main.xml],
    [`${folder}/_rels/${main.name}.rels`, relations(childNames, children.type)],
    ...childNames.map((name, index): ZipEntry => [`${folder}/${name}`, children.xmls[index]]),
  ])
}

/**
 * Keys and values of one object come in the same order, so the sheet listed with rId1 is the one
 * stored as sheet1.xml.
 */
export function sampleXlsx(sheets: Record<string, Cell[][]>): Buffer {
  const names = `xmlns="${OPEN_XML}/spreadsheetml/2006/main" xmlns:r="${RELATIONS}"`
  // Text is written inside its cell, so no part for shared strings is needed. Cells carry no
  // reference; readWorkbook then places them one after another.
  const cell = (value: Cell) =>
    typeof value === 'number' ? `<c><v>${value}</v></c>` : `<c t="inlineStr"><is><t>${value}</t></is></c>`
  const row = (cells: Cell[]) => `<row>${cells.map(cell).join('')}</row>`
  const list = Object.keys(sheets).map(
    (name, index) => `<sheet name="${name}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  )
  const xmls = Object.values(sheets).map(
    rows => `<worksheet ${names}><sheetData>${rows.map(row).join('')}</sheetData></worksheet>`,
  )
  return pack({
    folder: 'xl',
    family: 'spreadsheetml',
    main: {
      name: 'workbook.xml',
      type: 'sheet.main',
      xml: `<workbook ${names}><sheets>${list.join('')}</sheets></workbook>`,
    },
    children: { folder: 'worksheets', name: 'sheet', type: 'worksheet', xmls },
  })
}

/** Each slide is a title and its points. */
export function samplePptx(slides: string[][]): Buffer {
  const names = `xmlns:p="${OPEN_XML}/presentationml/2006/main" xmlns:a="${OPEN_XML}/drawingml/2006/main" xmlns:r="${RELATIONS}"`
  // Slide ids may not be lower than 256; they are separate from the rId numbers, which start at 1.
  const ids = slides.map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 1}"/>`)
  // The lines share one text box; being first is what makes a line the title when readSlides reads
  // it back.
  const xmls = slides.map(
    lines => `<p:sld ${names}><p:cSld><p:spTree><p:sp>
      <p:spPr><a:xfrm><a:off x="600000" y="600000"/><a:ext cx="7900000" cy="5000000"/></a:xfrm></p:spPr>
      <p:txBody><a:bodyPr/>${lines.map(line => `<a:p><a:r><a:t>${line}</a:t></a:r></a:p>`).join('')}</p:txBody>
    </p:sp></p:spTree></p:cSld></p:sld>`,
  )
  const xml = `<p:presentation ${names}><p:sldIdLst>${ids.join('')}</p:sldIdLst><p:sldSz cx="9144000" cy="6858000"/></p:presentation>`
  return pack({
    folder: 'ppt',
    family: 'presentationml',
    main: { name: 'presentation.xml', type: 'presentation.main', xml },
    children: { folder: 'slides', name: 'slide', type: 'slide', xmls },
  })
}
