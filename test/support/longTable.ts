/** The lines of a table of stocks, as a screening answers them. */
export function stockRows(count: number): string[] {
  const figure = (row: number, factor: number) => (((row * factor) % 977) / 10).toFixed(2)
  return Array.from({ length: count }, (_unused, row) => {
    const code = String(600_000 + row)
    return `| ${row + 1} | ${code}.SH | 样本${code.slice(3)} | ${figure(row, 7)} | +${figure(row, 11)}% | ${figure(row, 13)} | ${figure(row, 17)} | ${figure(row, 19)}亿 |\n`
  })
}

export const STOCK_TABLE_HEAD =
  '| 排名 | 代码 | 名称 | 现价 | 涨跌幅 | 市盈率 | 市净率 | 成交额 |\n|---:|---|---|---:|---:|---:|---:|---:|\n'
