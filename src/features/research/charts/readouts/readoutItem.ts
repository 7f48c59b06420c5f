/** A text that lies over a chart. Numbers are px; a text is any CSS length. */
export interface ChartReadoutItem {
  id?: string
  top?: number | string
  left?: number | string
  right?: number | string
  /** Canvas rich text. */
  text: string
  textStyle?: {
    color?: string
    fontSize?: number
    lineHeight?: number
    rich?: Record<string, { color?: string }>
  }
}
