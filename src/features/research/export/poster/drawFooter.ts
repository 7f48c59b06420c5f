import { encode } from 'uqr'
import type { Pen } from '@/platform/pictures/pen'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { attempt } from '@/utils/attempt'
import { fillRoundRect } from './canvasShapes'
import { drawCanvasText } from './canvasText'
import type { SharePosterPalette } from './posterPalette'

const QrBlock = { left: 50, top: 795, side: 112, margin: 4 }
/** The quiet zone: white modules that a scanner needs on each side. */
const QUIET_ZONE = 4

const Texts = {
  factor: {
    heading: '扫码查看完整因子分析',
    contents: '分组收益、核心指标、最新因子值与图表',
    disclaimer: '以上为历史因子分析结果，不构成任何投资建议。',
  },
  strategy: {
    heading: '扫码查看完整回测',
    contents: '回测曲线、指标、成交记录与策略日志',
    disclaimer: '以上为历史回测结果，不代表未来收益，也不构成任何投资建议。',
  },
}
const TextsWithoutCode = { heading: '完整结果', contents: '分享链接暂不可生成，请稍后重试。' }

/** Answers whether the link fitted. Black on white in both themes, as scanners expect. */
function drawQrCode(pen: Pen, url: string): boolean {
  // The lowest error correction gives the fewest modules, and a phone needs two pixels for each.
  const symbol = attempt(() => encode(url, { ecc: 'L', border: 0 }))
  if (!symbol) return false
  const { left, top, side, margin } = QrBlock
  const moduleSize = Math.floor((side - 2 * margin) / (symbol.size + 2 * QUIET_ZONE))
  if (moduleSize < 1) return false

  const inset = Math.floor((side - symbol.size * moduleSize) / 2)
  pen.setFillStyle('#FFFFFF')
  pen.fillRect(left, top, side, side)
  pen.setFillStyle('#000000')
  symbol.data.forEach((modules, row) =>
    modules.forEach((isDark, column) => {
      if (isDark)
        pen.fillRect(left + inset + column * moduleSize, top + inset + row * moduleSize, moduleSize, moduleSize)
    }),
  )
  return true
}

export function drawShareFooter(pen: Pen, kind: ResearchAssetKind, url: string, palette: SharePosterPalette): void {
  fillRoundRect(pen, [40, 782, 760, 138], 12, palette.card, palette.border)
  const { heading, contents } = drawQrCode(pen, url) ? Texts[kind] : TextsWithoutCode
  drawCanvasText(pen, heading, 178, 810, { size: 20, color: palette.text, maxWidth: 600 })
  drawCanvasText(pen, contents, 178, 844, { size: 15, color: palette.muted, maxWidth: 600 })
  drawCanvasText(pen, Texts[kind].disclaimer, 42, 922, { size: 10, color: palette.muted, maxWidth: 756 })
}
