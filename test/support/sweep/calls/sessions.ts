/*
 * Builds the sweep rows for the calls behind the session list and an opened conversation, along
 * with those made as the workbench starts. Most rows seed their own sessions through the gateway
 * in link and find them again by the shared title. Results that leave a visible trace are judged
 * from the screen; the others are judged from the gateway's request log, its stored sessions or
 * the realtime client's state.
 */
import type { Gateway } from '@gateway/index'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { comeBack } from '@test/support/pageHooks'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { ANY_RECEIPT, lacks, offers, press, shows } from './steps'

const TITLE = '茅台的估值'

const choose =
  (...names: string[]) =>
  async (screen: Screen) => {
    // The menu belongs to the list entry and opens on contextmenu, so the session must be seeded
    // and listed before this step. The names are then pressed in order, for example delete and
    // then confirm.
    await screen.all(`[aria-label="${TITLE}"]`)[0].trigger('contextmenu')
    await press(...names)(screen)
  }

export function sessionCalls(gateway: Gateway): SweptCall[] {
  const seed = (turns = ['你好']) => gateway.conversation.seedSession({ title: TITLE, turns })
  // Discards the id that seed returns, for rows that start from the list; rows that need the
  // conversation open from the start return it as session_id.
  const link = () => void seed()
  const starting = { link, told: /工作台暂时无法加载/, isDone: offers('新建对话') }
  const opening = {
    link: () => void seed(['复盘', '画图', '回测', '失败', '问我']),
    act: press(TITLE),
    isDone: offers('下一题'),
  }
  const polls = () => gateway.requests('POST sessions/activity').length
  // Shared between act and isDone of the activity row, and kept per call of sessionCalls.
  let earlierPolls = 0

  return [
    { call: 'GET models', ...starting },
    { call: 'GET user/config', ...starting, accepts: ['{}'] },
    { call: 'GET homepage-cards', isOneOff: true, told: 'nothing', isDone: shows('完整说明') },
    {
      call: 'POST mobile/realtime-ticket',
      told: 'nothing',
      again: comeBack,
      // No text reports the ticket, so success is read from the realtime client itself.
      isDone: () => realtimeClient.state === 'connected',
    },
    { call: 'GET sessions', name: 'at the start', ...starting },
    {
      call: 'GET sessions',
      name: 'a search',
      // The plain list read uses the same endpoint; the q parameter marks the search.
      where: url => url.searchParams.has('q'),
      link,
      reach: press('打开会话搜索'),
      // Typing alone does not submit the search: the confirm event follows, carrying the same text
      // in its detail.
      async act(screen) {
        await screen.type('搜索会话', '没有这个词')
        await screen.all('[aria-label=搜索会话]')[0].trigger('confirm', { detail: { value: '没有这个词' } })
      },
      keeps: '没有这个词',
      isDone: shows('没有匹配的会话'),
    },
    {
      call: 'GET sessions',
      name: 'the next page',
      where: url => url.searchParams.has('cursor'),
      // The wanted session is a minute old and 30 others are seeded after it, which pushes it off
      // the first page. Its title can then appear only once a request with a cursor has been
      // answered.
      link() {
        gateway.conversation.seedSession({ title: TITLE, ageMs: 60_000 })
        for (let count = 0; count < 30; count += 1) gateway.conversation.seedSession({ title: `会话 ${count}` })
      },
      isDone: shows(TITLE),
    },
    {
      call: 'POST sessions/activity',
      link,
      act() {
        // It has nothing of its own to show: the list, which is read again too, brings the same marks.
        earlierPolls = polls()
        // The count is taken before coming back, so a poll caused by the return is counted as new.
        // With 2 polls so far, a third makes the row done; again leaves this baseline as it is.
        return comeBack()
      },
      again: comeBack,
      told: 'nothing',
      isDone: () => polls() > earlierPolls,
    },
    { call: 'GET sessions/:id', ...opening },
    { call: 'GET sessions/:id/turns', ...opening },
    {
      call: 'GET sessions/:id/turns',
      name: 'earlier ones',
      where: url => url.searchParams.has('before'),
      // Seeds 21 turns, with the distinctive one first, so that it lies before the part of the
      // conversation shown on opening.
      link: () => ({ session_id: seed(['最早的问题', ...Array(20).fill('你好')]) }),
      act: press('加载更早轮次'),
      // Both halves matter: the oldest question must be shown, and the button must be gone because
      // nothing earlier remains.
      isDone: screen => !screen.has('加载更早轮次') && screen.shows('最早的问题'),
    },
    {
      call: 'GET sessions/:id/resources',
      link: () => void seed(['回测']),
      act: press(TITLE),
      told: 'nothing',
      // The reply leaves nothing to look for on the screen, so a logged request is enough.
      isDone: () => gateway.requests('GET sessions/:id/resources').length > 0,
      accepts: ['{}'],
    },
    {
      call: 'POST sessions/:id/read',
      link: () => void gateway.conversation.seedSession({ title: TITLE, turns: ['你好'], unread: true }),
      act: press(TITLE),
      told: 'nothing',
      // The mark is looked up inside this session's entry, so marks on other sessions do not
      // count.
      isDone: screen => screen.all(`[aria-label="${TITLE}"] [aria-label=有新结果]`).length === 0,
    },
    {
      call: 'PATCH sessions/:id',
      name: 'a new name',
      link,
      async act(screen) {
        await choose('重命名')(screen)
        await screen.type('重命名会话', '白酒')
        await screen.press('确定')
      },
      // The name that was not saved is offered again.
      again: choose('重命名', '确定'),
      isDone: offers('白酒'),
      accepts: ANY_RECEIPT,
    },
    {
      call: 'PATCH sessions/:id',
      name: 'a pin',
      link,
      act: press(new RegExp(`置顶.* ${TITLE}`)),
      isDone: offers(new RegExp(`取消置顶.* ${TITLE}`)),
      accepts: ANY_RECEIPT,
    },
    { call: 'DELETE sessions/:id', link, act: choose('删除', '确定'), isDone: lacks(TITLE), accepts: ANY_RECEIPT },
    {
      call: 'POST sessions/:id/operations',
      link: () => ({ session_id: seed() }),
      act: press('从此处创建分支'),
      // The original session already matches, hence more than 1. Matching by inclusion lets the
      // branch carry a title that extends the original.
      isDone: () => gateway.conversation.sessions().filter(({ title }) => title.includes(TITLE)).length > 1,
    },
  ]
}
