/*
 * Lists the requests behind the account screens as records for a sweep. A record names the
 * request, the steps that lead to it and send it, and the check that its result is on screen. Some
 * also give the message for a failure and the way to ask again, either a button or a return to the
 * page.
 */
import { comeBack } from '@test/support/pageHooks'
import type { SweptCall } from '../sweep'
import { lacks, offers, press, shows } from './steps'

const profile = () => ({ section: 'profile' })
const openBell = press(/^通知中心/)
const UNREAD = /点击标记为已读/

export const accountCalls = (): SweptCall[] => [
  { call: 'GET /velmoApi/userWallet/myWallet', told: /余额暂时无法加载/, again: comeBack, isDone: lacks('— 算力') },
  {
    call: 'GET notifications/unread-count',
    told: /通知状态暂时无法更新/,
    again: comeBack,
    isDone: offers(/条未读/),
    accepts: ['{}'],
  },
  { call: 'GET notifications', act: openBell, isDone: offers(UNREAD) },
  {
    call: 'POST notifications/:id/read',
    reach: openBell,
    act: press(UNREAD),
    // One message read is enough: the count only has to leave three, whereas marking all as read
    // must leave no unread entry.
    isDone: screen => !screen.has(/，3 条未读/),
    accepts: ['{}'],
  },
  {
    call: 'POST notifications/read-all',
    reach: openBell,
    act: press('全部标记为已读'),
    isDone: screen => !screen.has(UNREAD),
    accepts: ['{}'],
  },
  {
    call: 'GET profile/activity/:metric',
    link: profile,
    again: press('重试统计'),
    isDone: shows(/\d{4}-\d\d-\d\d 至/),
  },
  { call: 'GET billing/entries', link: profile, again: press('重试账单'), isDone: offers('加载更多账单') },
  {
    call: 'GET billing/entries/:id',
    link: profile,
    // The pattern accepts any non-empty name, so the selector alone decides what is pressed.
    act: screen => screen.press(/./, '.bill'),
    again: screen => screen.press(/./, '.bill'),
    isDone: offers('复制账单明细'),
  },
]
