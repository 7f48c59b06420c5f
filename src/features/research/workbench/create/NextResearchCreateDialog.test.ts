// @vitest-environment jsdom
import { config, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { controlsOf } from '@test/support/controls'
import { useGateway } from '@test/support/gateway'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { descriptionProblem, titleProblem } from './newAssetForm'
import NextResearchCreateDialog from './NextResearchCreateDialog.vue'

const gateway = useGateway({ sampleData: false })
beforeEach(() => void (config.global.plugins = [createPinia()]))

function open(kind: ResearchAssetKind) {
  const view = mount(NextResearchCreateDialog, { props: { kind } })
  return { view, ...controlsOf(view), choices: () => view.findAll('[role=radio]').map(choice => choice.text()) }
}

it.each([' 动量', 'a/b', 'a\\b', '..', 'alpha.PY', 'a\u0007b', 'a\ud83db', '量'.repeat(201)])(
  'refuses the factor title %j',
  title => expect(titleProblem('factor', title)).toContain('因子名称无效'),
)

it('counts code points', () => {
  expect(['alpha.py1', '😀'.repeat(200)].map(title => titleProblem('factor', title))).toEqual(['', ''])
  expect(descriptionProblem('factor', '😀'.repeat(2000))).toBe('')
  expect(descriptionProblem('factor', 'x'.repeat(2001))).toBe('因子描述不能超过 2000 个字符')
})

it('sends a strategy trimmed, once a retry has brought the markets', async () => {
  gateway.faults.answer('GET capabilities', 200, {})
  gateway.faults.answer('GET capabilities', 200, { markets: ['future', 'us', 'stock'], default_market: 'etf' })
  const { view, press, type, choices } = open('strategy')
  await type('策略名称', '  双均线  ')
  await expect.poll(() => view.text()).toContain('当前环境没有可用的国内研究市场')
  await view.get('input').trigger('confirm')

  await press('重试读取市场')
  await expect.poll(choices).toEqual(['股票', '期货'])
  await press('创建策略')
  expect(view.emitted('submitted')).toEqual([
    [{ market: 'stock', codeType: 'python', title: '双均线', description: '' }],
  ])
})

it('names a missing title only after the field was left, and holds still while submitting', async () => {
  const { view, press, type, choices } = open('factor')
  await expect.poll(choices).toContain('ETF')
  expect(view.text()).not.toContain('请输入因子名称')
  await view.get('input').trigger('blur')
  expect(view.text()).toContain('请输入因子名称')

  await type('新因子名称', '动量')
  for (const text of ['ETF', '公式', '确认创建']) await press(text)
  await view.setProps({ submitting: true })
  await view.get('input').trigger('confirm')
  await view.get('.modal__scrim').trigger('tap')
  expect(view.emitted('submitted')).toEqual([[{ market: 'etf', codeType: 'formula', title: '动量', description: '' }]])
  expect(view.emitted('close')).toBeUndefined()
})
