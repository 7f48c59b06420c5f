/*
 * Builds the table of market data calls for a sweep test, pairing one GET per row with the steps
 * and checks that exercise it on the NextMarket screen. The rows share one section, which signs
 * the auth store in before the screen is created. Completion is judged from what is rendered:
 * instrument rows, the chart component, a price or a text.
 */
import { h } from 'vue'
import NextMarket from '@/features/market/NextMarket.vue'
import { useAuthStore } from '@/stores/auth'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { press, shows } from './steps'

function section() {
  useAuthStore().status = 'authenticated'
  return h(NextMarket)
}

const hasChart = (screen: Screen) => screen.page.findComponent({ name: 'ChartCanvas' }).exists()
const listed = (screen: Screen) => screen.all('.instrument').length

export const marketCalls = (): SweptCall[] => [
  { call: 'GET market/instruments', section, again: press('重试列表'), isDone: listed },
  {
    call: 'GET market/instruments',
    name: 'a further page',
    section,
    act: press(/^加载更多/),
    // Strictly more than 50, so a list still holding 50 instruments is not done and one holding 51
    // is.
    isDone: screen => listed(screen) > 50,
    isDamaged: false,
  },
  { call: 'GET market/intraday', section, again: press('重试图表'), isDone: hasChart, isCharted: true },
  {
    call: 'GET market/klines',
    section,
    act: press('日K'),
    again: press('重试图表'),
    isDone: screen => screen.shows(/MA20: ?\d/),
    isCharted: true,
  },
  {
    call: 'GET market/snapshot',
    section,
    again: press('重试报价'),
    // Needs a rendered .quote__price; one whose text has no digit does not count.
    isDone: screen => /\d/.test(screen.all('.quote__price')[0].text()),
    accepts: ['{}'],
  },
  {
    call: 'GET market/close-quote',
    section,
    again: press('重试盘口'),
    isDone: shows('收盘报价'),
    accepts: ['null', '{}'],
    isDamaged: true,
  },
  {
    call: 'GET market/context',
    section,
    again: press('重试资料'),
    isDone: screen => screen.shows('暂无该分类资料') || screen.all('.context [role=list]').length,
    accepts: ['{}'],
  },
]
