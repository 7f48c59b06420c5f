import type { CanvasPen } from '@/platform/pictures/canvasPen'
import type { Point } from './surfaceView'

/** Points are in px from the canvas's top left corner. */
export interface SurfaceCanvasEvents {
  /** A finger or the mouse has come down; all that are down now. */
  (event: 'pressed', points: Point[]): void
  (event: 'dragged', points: Point[]): void
  /** Without a point when the system took the gesture over. */
  (event: 'released', point?: Point): void
}

export interface SurfaceCanvasHandle {
  /** Replaces the picture. */
  paint(width: number, height: number, draw: (pen: CanvasPen) => void): void
}
