import { encodeBase64 } from '@/utils/base64'
import { encodeUtf8 } from '@/utils/utf8'
import { IconDrawings } from './iconDrawings'

/** The icons that also come with a lighter stroke, as "<name>-thin". */
export const ThinIconNames: readonly string[] = [
  'chat',
  'message-square',
  'factors',
  'strategies',
  'tasks',
  'calendar-clock',
  'line-chart',
  'trending-up',
  'bell',
  'zap',
  'profile',
  'chevrons-left',
  'chevrons-right',
]

function artwork(name: string, { strokeWidth = 2, fill = 'none' } = {}): string {
  const frame = 'xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24"'
  const pen = `stroke="#000000" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round"`
  const svg = `<svg ${frame} fill="${fill}" ${pen}>${IconDrawings[name]}</svg>\n`
  return `data:image/svg+xml;base64,${encodeBase64(encodeUtf8(svg))}`
}

/** Every icon by name, as the data address of a black drawing that serves as a mask. */
export const AppIcons: Readonly<Record<string, string>> = Object.fromEntries([
  ...Object.keys(IconDrawings).map(name => [name, artwork(name)]),
  ...ThinIconNames.map(name => [`${name}-thin`, artwork(name, { strokeWidth: 1.8 })]),
  ['pin-filled', artwork('pin', { fill: '#000000' })],
])
