/** The file around the pages. It holds no date and no id: a repeated upload recognises a report by its bytes. */
import { encodeUtf8 } from '@/utils/utf8'
import { utf16Hex } from './pdfText'

const FIRST_PAGE_OBJECT = 8

/** Lets readers search and copy the Chinese text: each code is its own Unicode value. */
const TO_UNICODE = `/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def
/CMapName /MirtUnicode def
/CMapType 2 def
1 begincodespacerange
<0000> <FFFF>
endcodespacerange
1 beginbfrange
<0000> <FFFF> <0000>
endbfrange
endcmap
CMapName currentdict /CMap defineresource pop
end
end
`

const streamObject = (text: string) => `<< /Length ${text.length} >>\nstream\n${text}endstream`

/** Objects 3 to 7. In its own encoding, Helvetica would turn the straight quotes of a source into curly ones. */
const FontObjects = [
  '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [4 0 R] /ToUnicode 6 0 R >>',
  '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> /FontDescriptor 5 0 R /DW 1000 >>',
  '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [0 -200 1000 900] /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 80 >>',
  streamObject(TO_UNICODE),
  '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
]

const pageObjectNumber = (index: number) => FIRST_PAGE_OBJECT + 2 * index

function pageObjects(stream: string, index: number, pageCount: number): string[] {
  const resources = '/Resources << /Font << /F1 3 0 R /F2 7 0 R >> >>'
  const footer = `0 g BT /F1 9 Tf 260 28 Td <${utf16Hex(`第 ${index + 1} / ${pageCount} 页`)}> Tj ET\n`
  return [
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] ${resources} /Contents ${pageObjectNumber(index) + 1} 0 R >>`,
    streamObject(stream + footer),
  ]
}

/** Everything is ASCII, so lengths and offsets can be counted in characters. */
export function pdfFile(pageStreams: string[]): Uint8Array {
  const kids = pageStreams.map((_, index) => `${pageObjectNumber(index)} 0 R`).join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pageStreams.length} /Kids [${kids}] >>`,
    ...FontObjects,
    ...pageStreams.flatMap((stream, index) => pageObjects(stream, index, pageStreams.length)),
  ]

  let body = '%PDF-1.4\n'
  let references = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  objects.forEach((content, index) => {
    references += `${String(body.length).padStart(10, '0')} 00000 n \n`
    body += `${index + 1} 0 obj\n${content}\nendobj\n`
  })
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`
  return encodeUtf8(body + references + trailer)
}
