/*
 * Draws the 3D surface of group returns as flat polygons, with three level lines behind it and its
 * dates and groups below. `projectSurface` does the geometry; this code turns its points into page
 * positions and finally moves `pages.y` under the picture.
 */
import { formatFixedPercent } from '../../results/format/numberText'
import { projectSurface, type FactorSurfaceData } from '../../results/factor/returnSurface'
import { colorOperands } from './pdfColor'
import { LEFT_MARGIN, type PdfPages } from './pdfPages'

const View = { width: 500, height: 250, yaw: 40, pitch: 25 }

export function writeSurface(pages: PdfPages, title: string, surface: FactorSurfaceData): void {
  pages.startPageBelow(340)
  pages.writeLine(title)
  const top = pages.y
  const { min, max, faces, project, sampled } = projectSurface(surface, View.width, View.height, View.yaw, View.pitch)
  // The projection measures y downwards from the top of the picture, the page upwards from its
  // bottom, hence the subtraction.
  const placed = ({ x, y }: { x: number; y: number }) => `${(x + LEFT_MARGIN).toFixed(2)} ${(top - y).toFixed(2)}`

  pages.draw('0.75 G 0.4 w')
  for (const level of [min, (min + max) / 2, max]) {
    const start = project(-1.08, -0.6, level)
    pages.draw(`${placed(start)} m ${placed(project(1.08, -0.6, level))} l S`)
    pages.draw('0 g')
    pages.drawText(formatFixedPercent(level), 7, LEFT_MARGIN, top - start.y)
  }
  // Faces are filled, so a later one covers an earlier one where they overlap. Their given order
  // must be kept.
  for (const { color, points } of faces) {
    pages.draw(`${colorOperands(color)} rg 0.8 G 0.2 w`)
    points.forEach((point, index) => pages.draw(`${placed(point)} ${index === 0 ? 'm' : 'l'}`))
    pages.draw('h B')
  }
  pages.draw('0 g')

  pages.y = top - View.height - 10
  pages.writeLine(`日期：${surface.dates[0]} 至 ${surface.dates[surface.dates.length - 1]}`)
  pages.writeLine(surface.groups.map(group => group.name).join(' · '))
  if (sampled) pages.writeLine('3D 图形按日期抽样；指标与其他结果保留完整数据。')
}
