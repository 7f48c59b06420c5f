/** Writes the icon drawings and the static marks. Run after a change to sources.ts: npx tsx tools/icons/generate.ts */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { format, resolveConfig } from 'prettier'
import { BrandMark, DrawingNames, IconNames, OwnDrawings, VendorMarks } from './sources'

const root = join(import.meta.dirname, '../..')
const lucide = join(root, 'node_modules/lucide-static')

/** The shapes of a Lucide icon, without their root element and without fills. */
function lucideShapes(name: string): string {
  const document = readFileSync(join(lucide, 'icons', `${name}.svg`), 'utf8')
  const shapes = /<svg[^>]*>(.*)<\/svg>/s.exec(document)?.[1]
  if (!shapes) throw new Error(`No shapes in the Lucide icon "${name}"`)
  return shapes
    .replace(/ fill="[^"]*"/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ ?\/> ?/g, '/>')
    .trim()
}

function shapesOf(iconName: string): string {
  const name = DrawingNames[iconName] ?? iconName
  return OwnDrawings[name] ?? lucideShapes(name)
}

async function writeDrawings(path: string) {
  const table = Object.fromEntries(IconNames.map(name => [name, shapesOf(name)]))
  const source = `// Written by tools/icons/generate.ts; do not edit.
// Most shapes are from Lucide (ISC licence, in part MIT): see src/static/licenses/lucide.txt.

/** The shapes of each icon on the 24 by 24 grid. */
export const IconDrawings: Readonly<Record<string, string>> = ${JSON.stringify(table)}`
  writeFileSync(path, await format(source, { ...(await resolveConfig(path)), filepath: path }))
}

function strokes(shapes: string, color: string, width: number): string {
  const pen = `stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`
  return `<g fill="none" ${pen}>${shapes}</g>`
}

function writePicture(name: string, size: number, content: string) {
  const frame = `xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}"`
  writeFileSync(join(root, 'src/static', name), `<svg ${frame}>${content}</svg>\n`)
}

/** As a picture a mark has no text around it from which to take its size and colour. */
function copyVendorMark(name: string, source: string, ink: string) {
  const mark = readFileSync(join(root, 'node_modules/@lobehub/icons-static-svg/icons', `${source}.svg`), 'utf8')
  const picture = mark.replace(/"1em"/g, '"24"').replace(/currentColor/g, ink)
  writeFileSync(join(root, 'src/static/model-icons', `${name}.svg`), `${picture.trim()}\n`)
}

await writeDrawings(join(root, 'src/components/icons/iconDrawings.ts'))
writeFileSync(join(root, 'src/static/licenses/lucide.txt'), readFileSync(join(lucide, 'LICENSE')))

// A picture cannot take the colour of its text; this grey stands out from the fields of both themes.
writePicture('eye.svg', 24, strokes(lucideShapes('eye'), '#808080', 1.8))
writePicture('eye-off.svg', 24, strokes(lucideShapes('eye-off'), '#808080', 1.8))
writePicture('velmo-logo-black.svg', 24, strokes(BrandMark, '#0a0a0a', 2.2))
writePicture(
  'branding/mirt-app-icon-dark.svg',
  44,
  `<rect width="44" height="44" rx="10" fill="#171717"/><g transform="translate(10 10.5)">${strokes(BrandMark, '#fafafa', 2.2)}</g>`,
)

for (const [name, source] of Object.entries(VendorMarks)) copyVendorMark(name, source, '#000')
copyVendorMark('kimi-dark', VendorMarks.kimi, '#fff')
