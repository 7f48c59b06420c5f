/** How the user looks at the bars, and what a drag, a pinch and a tap make of that. */
import { clamp } from '@/utils/values'
import type { SurfaceFace } from '../../results/factor/returnSurface'

export interface Point {
  x: number
  y: number
}

/** The angles are in degrees. */
interface SurfaceAngle {
  rotation: number
  tilt: number
  zoom: number
}

export interface SurfaceGesture {
  start: Point
  startAngle: SurfaceAngle
  /** Between the first two fingers; 0 with one. */
  startDistance: number
  /** It is no longer a tap. */
  hasMoved: boolean
}

export const DefaultAngle: SurfaceAngle = { rotation: 40, tilt: 25, zoom: 1 }
export const RotationRange = { min: -180, max: 180 }
export const TiltRange = { min: 5, max: 80 }

const TAP_SLACK_PX = 5

function fingerDistance([first, second]: Point[]): number {
  return second ? Math.hypot(second.x - first.x, second.y - first.y) : 0
}

export function surfaceHeight(width: number): number {
  return Math.round(clamp(width / 1.35, 120, 320))
}

export function beginGesture(points: Point[], angle: SurfaceAngle): SurfaceGesture {
  return { start: points[0], startAngle: angle, startDistance: fingerDistance(points), hasMoved: points.length > 1 }
}

export function moveGesture(
  gesture: SurfaceGesture,
  points: Point[],
): { gesture: SurfaceGesture; angle: SurfaceAngle } {
  const { start, startAngle, startDistance } = gesture
  const [dx, dy] = [points[0].x - start.x, points[0].y - start.y]
  const change =
    points.length > 1 && startDistance > 0
      ? { zoom: clamp((startAngle.zoom * fingerDistance(points)) / startDistance, 0.5, 2) }
      : {
          rotation: clamp(startAngle.rotation + 0.5 * dx, RotationRange.min, RotationRange.max),
          tilt: clamp(startAngle.tilt + 0.3 * dy, TiltRange.min, TiltRange.max),
        }
  const hasMoved = gesture.hasMoved || Math.abs(dx) + Math.abs(dy) > TAP_SLACK_PX
  return { gesture: { ...gesture, hasMoved }, angle: { ...startAngle, ...change } }
}

/** By the even-odd rule. */
function contains(corners: Point[], { x, y }: Point): boolean {
  const crossings = corners.filter((to, index) => {
    const from = corners[(index + corners.length - 1) % corners.length]
    return to.y > y !== from.y > y && x < ((from.x - to.x) * (y - to.y)) / (from.y - to.y) + to.x
  })
  return crossings.length % 2 === 1
}

/** The nearest face at the point; `faces` come farthest first. */
export function faceAt(faces: SurfaceFace[], point: Point): SurfaceFace | undefined {
  return [...faces].reverse().find(face => contains(face.points, point))
}
