/*
 * Draws the poster's basic shapes on a pen: lines, dots, triangles and rounded boxes. A shape
 * starts a path of its own, so an earlier one is not painted again, and sets the colours it needs,
 * which stay on the pen afterwards.
 */
import type { Pen } from '@/platform/pictures/pen'

export type Point = [x: number, y: number]
type Box = [x: number, y: number, width: number, height: number]

/**
 * Needs at least one point, since spreading a missing first point throws.
 */
function tracePath(pen: Pen, [first, ...others]: Point[]): void {
  pen.beginPath()
  pen.moveTo(...first)
  for (const point of others) pen.lineTo(...point)
}

export function strokePath(pen: Pen, points: Point[], color: string, width = 1): void {
  tracePath(pen, points)
  pen.setStrokeStyle(color)
  pen.setLineWidth(width)
  pen.stroke()
}

export function fillDot(pen: Pen, [x, y]: Point, radius: number, color: string): void {
  pen.beginPath()
  pen.arc(x, y, radius, 0, 2 * Math.PI)
  pen.setFillStyle(color)
  pen.fill()
}

export function fillTriangle(pen: Pen, [x, y]: Point, size: number, tip: 'up' | 'down', color: string): void {
  // y grows downwards, so 'up' with size 10 at y 100 puts the tip at 90 and the base at 107.
  const rise = tip === 'up' ? size : -size
  tracePath(pen, [
    [x, y - rise],
    [x - 0.82 * size, y + 0.7 * rise],
    [x + 0.82 * size, y + 0.7 * rise],
  ])
  pen.closePath()
  pen.setFillStyle(color)
  pen.fill()
}

export function fillRoundRect(pen: Pen, [x, y, width, height]: Box, radius: number, fill: string, stroke?: string) {
  // Keeps neighbouring corners from overlapping: a box of 108 by 27 with radius 14 gets 13.5.
  const corner = Math.min(radius, width / 2, height / 2)
  const [right, bottom] = [x + width, y + height]
  pen.beginPath()
  pen.moveTo(x + corner, y)
  pen.lineTo(right - corner, y)
  pen.quadraticCurveTo(right, y, right, y + corner)
  pen.lineTo(right, bottom - corner)
  pen.quadraticCurveTo(right, bottom, right - corner, bottom)
  pen.lineTo(x + corner, bottom)
  pen.quadraticCurveTo(x, bottom, x, bottom - corner)
  pen.lineTo(x, y + corner)
  pen.quadraticCurveTo(x, y, x + corner, y)
  pen.closePath()
  pen.setFillStyle(fill)
  pen.fill()
  // The border comes after the fill, which would otherwise cover its inner half.
  if (!stroke) return
  pen.setStrokeStyle(stroke)
  pen.setLineWidth(1)
  pen.stroke()
}
