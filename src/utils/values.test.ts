import { expect, it } from 'vitest'
import { numberBlankAsZero, toNumberOrNull } from './values'

it.each([
  [' 12.5 ', 12.5, 12.5],
  ['-1e3', -1000, -1000],
  ['', null, 0],
  [' ', null, 0],
  [null, null, 0],
  [true, null, 1],
  [undefined, null, null],
  ['12元', null, null],
  ['0x10', null, null],
  ['Infinity', null, null],
  [[], null, null],
])('reads %j as the number %s, and with blanks as zero %s', (value, number, withBlanks) => {
  expect([toNumberOrNull(value), numberBlankAsZero(value)]).toEqual([number, withBlanks])
})
