export type TextAlign = 'left' | 'center' | 'right'
export type TextBaseline = 'top' | 'middle'

/** What a picture is drawn with: the part of a 2D context that all platforms have, under the framework's names. */
export interface Pen {
  setFontSize(size: number): void
  setFillStyle(color: string): void
  setStrokeStyle(color: string): void
  setLineWidth(width: number): void
  setLineCap(cap: 'butt' | 'round'): void
  setLineJoin(join: 'miter' | 'round'): void
  setTextAlign(align: TextAlign): void
  setTextBaseline(baseline: TextBaseline): void
  measureText(text: string): { width?: number }
  fillText(text: string, x: number, y: number): void
  fillRect(x: number, y: number, width: number, height: number): void
  clearRect(x: number, y: number, width: number, height: number): void
  beginPath(): void
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  quadraticCurveTo(controlX: number, controlY: number, x: number, y: number): void
  arc(x: number, y: number, radius: number, startAngle: number, endAngle: number): void
  closePath(): void
  fill(): void
  stroke(): void
}

/** Outside the web a picture needs a `<canvas>` of its size in the template of `owner`. */
export interface PictureCanvas {
  canvasId: string
  owner: unknown
  width: number
  height: number
}
