/*
 * Checks the exact decimal helpers and the texts made from compute amounts, credits and token
 * counts. Fixed cases pin down accepted notation, rounding edges and what happens to bad input,
 * and a property test compares the arithmetic with big.js on random amounts.
 */
import Big from 'big.js'
import fc from 'fast-check'
import { describe, expect, it } from 'vitest'
import { formatComputeAmount, formatCredits } from './computeAmount'
import { formatCount, formatTokenCount } from './counts'
import {
  compareDecimals,
  decimalToText,
  isNonNegativeDecimal,
  multiplyDecimals,
  parseDecimal,
  scaleDecimalByCount,
  sumDecimals,
} from './decimals'

describe('exact decimals', () => {
  it.each([
    [' -0012.3400e1 ', '-123.4'],
    ['1.5e-3', '0.0015'],
    ['+5.', '5'],
    ['12e3', '12000'],
    ['-0.000', '0'],
    ['1e-10000', `0.${'0'.repeat(9999)}1`],
  ])('reads %s', (text, plain) => {
    expect(decimalToText(parseDecimal(text)!)).toBe(plain)
  })

  // Digits must come before the point, and a full-width '１' is not a digit here. Exponents end at
  // 10000 either way: 1e-10000 is read above, 1e-10001 is refused. The number 5 fails because only
  // text is taken.
  it.each(['.5', '', ' ', '1,000', '1 000', '0x10', 'Infinity', '１', '1e10001', '1e-10001', 5, null])(
    'refuses %j',
    value => {
      expect(parseDecimal(value)).toBeUndefined()
      expect(compareDecimals(value, '1')).toBeUndefined()
      expect(formatComputeAmount(value)).toBe('—')
    },
  )

  // An empty sum is '0', but a single negative or missing item voids the whole sum.
  // scaleDecimalByCount refuses 0.5, which is no whole count.
  it('gives no sum or product for what is negative or missing', () => {
    expect([sumDecimals([]), sumDecimals(['1', '-1']), sumDecimals(['1', undefined])]).toEqual([
      '0',
      undefined,
      undefined,
    ])
    expect([multiplyDecimals('-1', '2'), scaleDecimalByCount('1', 0.5)]).toEqual([undefined, undefined])
    expect(['-0', '-0.1'].map(isNonNegativeDecimal)).toEqual([true, false])
  })

  it('computes and rounds as another exact library does', () => {
    // Up to 25 digits before the point exceed what a number holds exactly, so arithmetic through
    // floats would fail here.
    const amount = fc.stringMatching(/^\d{1,25}\.\d{1,12}(e-?\d)?$/)
    fc.assert(
      fc.property(amount, amount, (a, b) => {
        expect(sumDecimals([a, b])).toBe(Big(a).plus(b).toFixed())
        expect(multiplyDecimals(a, b)).toBe(Big(a).times(b).toFixed())
        expect(compareDecimals(a, b)).toBe(Big(a).cmp(b))
        // Rounds to four places, half up; the grouping commas are removed because toFixed writes
        // none.
        expect(formatComputeAmount(a).replace(/,/g, '')).toBe(`${Big(a).round(4, Big.roundHalfUp).toFixed()} 算力`)
      }),
    )
  })
})

describe('written amounts', () => {
  // 0.00005 lies exactly on the half and rounds up, 0.00004999 falls to 0, and 999.99995 carries
  // over into a new thousands group.
  it.each([
    ['1234567.12345', '1,234,567.1235 算力'],
    ['0.00005', '0.0001 算力'],
    ['0.00004999', '0 算力'],
    ['999.99995', '1,000 算力'],
    ['-0', '—'],
  ])('compute %s is %s', (value, text) => {
    expect(formatComputeAmount(value)).toBe(text)
  })

  it('names the unit by language', () => {
    expect([formatCredits('12.5', 'en'), formatCredits('12.5', 'zh-CN')]).toEqual(['12.5 Credits', '12.5 算力'])
  })

  // One 万 is 10,000 and one 亿 is 10,000 万. 150 is 0.015 万 and rounds up to 0.02. 99,999,950 is
  // 9999.995 万, which would round to 10000 万, so it moves to the larger unit; 亿 is the largest, so
  // 1e12 stays at 10000 亿.
  it.each([
    [0, '0 万'],
    [99, '<0.01 万'],
    [149, '0.01 万'],
    [150, '0.02 万'],
    [15_000, '1.5 万'],
    [1_000_000, '100 万'],
    [99_999_949, '9999.99 万'],
    [99_999_950, '1 亿'],
    [1e12, '10000 亿'],
    [-1, '未知'],
    ['5', '未知'],
  ])('%j tokens are %s', (count, text) => {
    expect(formatTokenCount(count, '未知')).toBe(text)
  })

  it('groups whole counts only', () => {
    expect([1_234_567, 123, 1.5].map(formatCount)).toEqual(['1,234,567', '123', '—'])
  })
})
