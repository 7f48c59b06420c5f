/*
 * Supplies the sessions that fill the gateway when sample data is switched on. It is plain data:
 * `createConversation` passes the seeds one by one to `seedSession`, and ages are durations in
 * milliseconds.
 */
import type { SessionSeed } from './controls'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const Industries = ['银行', '电子', '医药', '白酒', '煤炭', '汽车', '军工', '家电', '券商', '光伏', '通信', '有色']

/**
 * The position in the list sets the age of the session made from a question, so inserting one
 * makes those after it older.
 */
const EarlierQuestions = [
  '沪深300现在的估值处于什么水平？',
  '红利低波和沪深300哪个更适合长期持有？',
  '北向资金最近在买什么？',
  '检验一下20日反转因子',
  '中证500和中证1000的风格差异',
  '降准对银行股有什么影响？',
  '可转债双低组合还有效吗？',
  '写一个计算行业动量的脚本',
  '黄金ETF适合占多大仓位？',
  '股指期货贴水意味着什么？',
  '科创50的盈利增速怎么样？',
  '上周市场复盘',
  '港股通高股息的税后收益',
  '十年期国债收益率还会下行吗？',
  '螺纹钢基差为什么走强？',
  '如何判断一个赛道是否拥挤？',
  '画出红利指数的净值走势',
  '白酒板块的库存周期到哪一步了？',
  '定投宽基指数要不要止盈？',
  '半导体设备的国产化进度',
  '小市值风格的流动性风险',
  '回测行业ETF轮动',
  '创业板的成交额说明了什么？',
  '季报里最值得看的三个指标',
  '人民币汇率对A股的影响',
  '股债性价比现在偏向哪边？',
  '新能源车产业链的利润分配',
  '最大回撤和波动率该看哪个？',
  '春节前后的日历效应',
  '公募基金的重仓行业变化',
]

/**
 * The set is large enough to exercise paging: twelve industries with two questions give one
 * session of 24 turns, above the 20 that the turns route asks for by default. The earlier
 * questions spread out quadratically, from 49 hours for the first to 948 hours for the thirtieth.
 */
export const SampleSessions: SessionSeed[] = [
  { title: '行业轮动月度复盘', turns: ['写一份本月行业轮动的复盘报告'], pinned: true, ageMs: 3 * HOUR },
  {
    title: '行业ETF动量轮动',
    turns: ['写一个计算行业动量的脚本', '把它做成ETF策略并回测', '画出净值曲线'],
    pinned: true,
    ageMs: 2 * DAY,
  },
  { title: '20日反转因子检验', turns: ['检验20日反转因子在全A股的表现'], unread: true, ageMs: 12 * MINUTE },
  { title: '高质量低估值选股', turns: ['帮我按质量和估值选股'], ageMs: 25 * MINUTE },
  { title: '今日盘面', turns: ['今天的盘面怎么看？', '画出近一年的走势'], unread: true, ageMs: 70 * MINUTE },
  { title: '成交额回落的原因', turns: ['成交额为什么回落，是突破失败了吗？'], ageMs: 5 * HOUR },
  {
    title: '十二个行业逐一梳理',
    turns: Industries.flatMap(name => [`${name}板块现在的估值如何？`, `${name}板块最大的风险是什么？`]),
    ageMs: DAY,
  },
  { title: '资产配置思路', turns: ['股债各配多少合适？', '/compact', '再加入黄金呢？'], ageMs: DAY + 4 * HOUR },
  ...EarlierQuestions.map((text, index) => ({ turns: [text], ageMs: 2 * DAY + (index + 1) ** 2 * HOUR })),
  { userId: 1002, turns: ['股指期货的跨期价差怎么看？'], ageMs: 2 * HOUR },
  { userId: 1002, turns: ['商品期货的期限结构'], ageMs: 3 * DAY },
]
