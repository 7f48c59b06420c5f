import { startGateway } from '@gateway/index'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { beginAnswer } from '@test/support/streamedAnswer'
import { expect, it, onTestFinished } from 'vitest'

it('streams an answer, hands its links to the system browser and shows its costs', async () => {
  const gateway = await startGateway({ sampleData: false })
  onTestFinished(() => gateway.close())
  const sessionId = gateway.conversation.seedSession({ title: '估值', turns: ['你好'], ageMs: 600_000 })
  const app = await openNative({ gateway, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  await view.getByRole('button', { name: '打开导航' }).click()
  await view.getByText('估值', { exact: true }).click()

  await view.getByRole('button', { name: '查看运行详情' }).click()
  await view.getByText('1.224 算力').last().waitFor()
  await view.getByRole('button', { name: '关闭运行详情' }).click()

  const answer = beginAnswer(gateway, sessionId)
  answer.write(
    '| 指标 | 值 |\n|---|---:|\n| a<b & "c" | 1 |\n\n|股票|附件|\n|-|-|\n|茅台|[表](./b.csv)|\n\n见 [纪要](./a.md) 与 **[内网](http://wiki.corp/?a=1&b=2)**。\n',
  )
  await view.getByRole('cell', { name: 'a<b & "c"' }).waitFor()
  const plainCell = view.getByRole('cell', { name: '茅台' })
  expect(await plainCell.evaluate(cell => getComputedStyle(cell).userSelect)).toBe('text')
  const button = await view.getByRole('button', { name: '打开 纪要' }).boundingBox()
  const link = await view.getByText('内网').boundingBox()
  expect(Math.abs(button!.y - link!.y)).toBeLessThan(6)

  await view.getByText('内网').click()
  await expect.poll(async () => JSON.stringify(await app.calls())).toContain('http://wiki.corp/?a=1&b=2')
})
