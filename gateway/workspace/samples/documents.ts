/** The smallest PDF and DOCX that viewers open. The first line is the title; no line is escaped or wrapped. */
import { zip } from '../zip'

export const OPEN_XML = 'http://schemas.openxmlformats.org'

/**
 * Writes the objects by hand, then a table of their positions. Everything written is ASCII, the
 * lines being hex, so string lengths serve as byte offsets.
 */
export function samplePdf(lines: string[]): Buffer {
  const text = lines.map((line, index) => {
    // The font's encoding wants two bytes a character, high byte first: A becomes 0041. Hex also
    // spares brackets and backslashes from escaping.
    const characters = Buffer.from(line, 'utf16le').swap16().toString('hex')
    return `BT /F1 ${index === 0 ? 20 : 12} Tf 64 ${770 - index * 32} Td <${characters}> Tj ET`
  })
  const content = text.join('\n')
  // Place decides the number: the first entry is object 1, and references such as 4 0 R rely on
  // it. A new object belongs at the end.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    // A font that every viewer has a stand-in for, so none is embedded.
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [6 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /W [1 95 500] /FontDescriptor 7 0 R ' +
      '/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> >>',
    '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 ' +
      '/Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >>',
  ]

  let file = '%PDF-1.4\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  for (const [index, object] of objects.entries()) {
    // Taken before the object is appended, so it marks the object's start: the first is 9, the
    // length of the header line.
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
  }
  // The table follows the objects directly, so file.length after the loop is where it starts.
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer)
}

export function sampleDocx(lines: string[]): Buffer {
  const paragraphs = lines.map((line, index) => {
    // 36 half-points, which readDocument takes for a heading.
    const style = index === 0 ? '<w:rPr><w:b/><w:sz w:val="36"/></w:rPr>' : ''
    return `<w:p><w:r>${style}<w:t>${line}</w:t></w:r></w:p>`
  })
  const xml = (body: string) => `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${body}`
  const types = `<Types xmlns="${OPEN_XML}/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    <Override PartName="/word/document.xml"
      ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/>
  </Types>`
  const relations = `<Relationships xmlns="${OPEN_XML}/package/2006/relationships">
    <Relationship Id="rId1" Type="${OPEN_XML}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/>
  </Relationships>`
  const document = `<w:document xmlns:w="${OPEN_XML}/wordprocessingml/2006/main">
    <w:body>${paragraphs.join('')}</w:body>
  </w:document>`
  return zip([
    ['[Content_Types].xml', xml(types)],
    ['_rels/.rels', xml(relations)],
    ['word/document.xml', xml(document)],
  ])
}
