import type { Pen, PictureCanvas } from './pen'

function penOf(context: CanvasRenderingContext2D): Pen {
  const fontFamily = getComputedStyle(document.documentElement).getPropertyValue('--font-sans') || 'sans-serif'
  const setters = {
    setFontSize: size => (context.font = `${size}px ${fontFamily}`),
    setFillStyle: color => (context.fillStyle = color),
    setStrokeStyle: color => (context.strokeStyle = color),
    setLineWidth: width => (context.lineWidth = width),
    setLineCap: cap => (context.lineCap = cap),
    setLineJoin: join => (context.lineJoin = join),
    setTextAlign: align => (context.textAlign = align),
    setTextBaseline: baseline => (context.textBaseline = baseline),
  } satisfies Partial<Pen>
  return Object.assign(context, setters)
}

/** Gives a data address. The canvas is the browser's own: the framework's would weigh on the sign-in page. */
export async function paintPicture({ width, height }: PictureCanvas, draw: (pen: Pen) => void): Promise<string> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('图片生成失败')
  draw(penOf(context))
  return canvas.toDataURL('image/png')
}
