/*
 * Checks the sparkline's geometry, and that fewer than two numbers give no curve.
 */
import { expect, it } from 'vitest'
import { sparklineShape, sparklineValues } from './sparklineShape'

const shapeOf = (data: unknown) => sparklineShape(sparklineValues(data), 100, 34)

it('spans its box with the values that are numbers', () => {
  // The line rises 28 px over 100: its length is 103.85, plus the joint's extra pixel.
  expect(shapeOf([1, null, 'x', '2'])).toMatchObject({
    segments: [{ left: '0px', top: '31px', width: '104.85px', transform: 'rotate(-15.64deg)' }],
    end: { left: '100px', top: '3px' },
  })
  expect([shapeOf([5, 5]), shapeOf([0.3, 0.1 + 0.2])].map(shape => shape?.end.top)).toEqual(['31px', '31px'])
  expect([shapeOf([5]), shapeOf('12')]).toEqual([null, null])
})
