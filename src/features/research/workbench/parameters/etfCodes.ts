export const MAX_ETF_COUNT = 500
export const TOO_MANY_ETFS = `最多填写 ${MAX_ETF_COUNT} 只 ETF`

export function isEtfCode(code: string): boolean {
  return /^(?:5\d{5}\.SH|1\d{5}\.SZ)$/.test(code)
}

function withExchange(code: string): string {
  if (!/^[15]\d{5}$/.test(code)) return code
  return code + (code.startsWith('5') ? '.SH' : '.SZ')
}

/** Keeps invalid codes too, so that the user can be told about them. */
export function parseEtfCodes(text: string): string[] {
  const parts = text.toUpperCase().split(/[\s,，;；]+/)
  return [...new Set(parts.filter(Boolean).map(withExchange))]
}

export function etfListProblem(codes: string[]): string {
  if (codes.length === 0) return '请至少填写一个 ETF 代码'
  if (codes.length > MAX_ETF_COUNT) return TOO_MANY_ETFS
  return codes.every(isEtfCode) ? '' : '代码格式应为 510050.SH 或 159915.SZ'
}
