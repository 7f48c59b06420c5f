/** Checks the replies about bills, notifications and the year's activity. */
import type { ActivityDetail, BillingEntry, BillPage, NotificationPage } from '../records/billing'
import { each, figure, filled, flag, list, needed, orElse, shaped, text, type Reader } from '../shape'

/** An ISO text or epoch milliseconds. */
const instant = figure

const usage = shaped(each(figure, 'input output cacheRead cacheWrite totalTokens'))

/** What bills and notifications both tell. */
const use = {
  ...each(text, 'category model_name model_id minute_billing_policy'),
  ...each(figure, 'id amount request_count model_amount search_count search_amount fetch_count fetch_amount'),
  ...each(figure, 'active_ms online_ms billed_minutes'),
  usage,
}

const bill: Reader<BillingEntry> = shaped({
  ...use,
  ...each(text, 'kind purpose state mode run_id failure_category tuning_phase'),
  created_at: instant,
  ...each(figure, 'settled_amount refunded_amount rate_per_minute runtime_ms peak_rss_bytes transaction_count'),
  ...each(figure, 'child_count completed_child_count candidate_index'),
  usage_complete: flag,
  transactions_tail: list(shaped({ type: text, ...each(figure, 'minute transaction_id') })),
  children: list(child => bill(child)),
  sandbox_configuration: shaped(each(figure, 'cpu_cores memory_bytes')),
  request_items: list(shaped({ ...each(text, 'kind reason state'), ...each(figure, 'seq quantity compute'), usage })),
  display: shaped(each(figure, 'web_search_unit_cny web_fetch_unit_cny')),
})

const notification = shaped({ ...use, ...each(instant, 'read_at billing_created_at'), amount_compute: figure }, 'id')

export const readBill = needed(filled(bill))

export const readBillPage = needed(shaped<BillPage>({ entries: list(bill), next_cursor: figure }, 'entries'))

export const readNotificationPage = needed(
  shaped<NotificationPage>(
    { notifications: list(notification), ...each(figure, 'next_cursor read_watermark unread_count') },
    'notifications',
  ),
)

export const readUnread = needed(shaped<{ unread_count?: number }>({ unread_count: figure }))

export const readActivityDetail = needed(
  shaped<ActivityDetail>(
    {
      ...each(text, 'start_date end_date summary_status timezone'),
      updated_at: instant,
      days: list(shaped({ date: text, ...each(figure, 'compute tokens runs') }, 'date')),
      insights: orElse(
        {},
        shaped({
          peak_daily_runs_date: text,
          most_used_model: shaped({ name: text, count: figure }),
          most_used_thinking: shaped({ id: text, count: figure }),
        }),
      ),
    },
    'days',
  ),
)
