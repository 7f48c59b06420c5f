import { platformFileError } from '../files/fileError'
import type { Pen, PictureCanvas } from './pen'

/** A canvas that the platform has lost never answers. */
const PAINT_TIMEOUT_MS = 15_000

/** Draws a PNG picture and gives its address: here the path of a temporary file. */
export function paintPicture(canvas: PictureCanvas, draw: (pen: Pen) => void): Promise<string> {
  const { canvasId, owner, width, height } = canvas
  let timer: ReturnType<typeof setTimeout>

  const painting = new Promise<string>((resolve, reject) => {
    const fail = (failure?: unknown) => reject(platformFileError(failure, '图片生成失败'))
    const success = ({ tempFilePath }: { tempFilePath?: string }) => (tempFilePath ? resolve(tempFilePath) : fail())
    timer = setTimeout(fail, PAINT_TIMEOUT_MS)

    const context = uni.createCanvasContext(canvasId, owner)
    draw(context)
    context.draw(false, () => {
      const size = { width, height, destWidth: width, destHeight: height }
      uni.canvasToTempFilePath({ canvasId, ...size, fileType: 'png', success, fail }, owner)
    })
  })
  return painting.finally(() => clearTimeout(timer))
}
