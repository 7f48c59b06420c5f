/*
 * Pins rounding to two decimals, the minus sign kept on "-0.00", and plain digits for numbers
 * beyond 1e21.
 */
import { expect, it } from 'vitest'
import { formatMoneyText } from './money'

it.each([
  [10_000_000, '10,000,000.00'],
  [999.995, '1,000.00'],
  [1.005, '1.00'],
  [-0.125, '-0.13'],
  [-0.001, '-0.00'],
  [2 ** 70, '1,180,591,620,717,411,303,424.00'],
  [NaN, '--'],
  [undefined, '--'],
])('writes %s as %s', (value, text) => {
  expect(formatMoneyText(value)).toBe(text)
})
