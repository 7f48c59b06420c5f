import { chartPalette } from '@/components/colors/chartPalette'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { withAlpha } from '../theme/colors'

/** The slim grey zoom slider of every chart. The library's own is blue and made for a white page. */
export function sliderStyle(theme: ColorTheme) {
  const palette = chartPalette(theme)
  const handle = (color: string) => ({ color, borderColor: color, borderWidth: 0 })
  return {
    height: 8,
    showDetail: false,
    showDataShadow: false,
    brushSelect: false,
    borderColor: 'transparent',
    backgroundColor: withAlpha(palette.accent, '0a'),
    fillerColor: withAlpha(palette.accent, '14'),
    handleIcon: 'roundRect',
    handleSize: '100%',
    handleStyle: handle(withAlpha(palette.accent, '59')),
    emphasis: { handleStyle: handle(palette.accent), handleLabel: { show: false } },
  }
}
