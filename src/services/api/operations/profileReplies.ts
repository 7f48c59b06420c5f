/** Checks the replies about bills, notifications and the year's activity. */
import type { ActivityDetail, BillingEntry, BillPage, NotificationPage } from '../records/billing'
import { each, figure, filled, flag, list, needed, orElse, shaped, text, type Reader } from '../shape'

/** An ISO text or epoch milliseconds. */
const instant = figure

/**
 * Read for a bill or notification as a whole and again for each of a bill's `request_items`, so a
 * counter added here turns up in all of them.
 */
const usage = shaped(each(figure, 'input output cacheRead cacheWrite totalTokens'))

/** What bills and notifications both tell. */
const use = {
  ...each(text, 'category model_name model_id minute_billing_policy'),
  ...each(figure, 'id amount request_count model_amount search_count search_amount fetch_count fetch_amount'),
  ...each(figure, 'active_ms online_ms billed_minutes'),
  usage,
}

/**
 * The type has to be written out because `bill` refers to itself, which TypeScript cannot infer.
 * The arrow in `children` puts off that reference until a reply is read; a bare `list(bill)` would
 * touch the constant before it has a value and fail while the module loads.
 */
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

/**
 * Unlike a bill, a notification names `id` as required.
 */
const notification = shaped({ ...use, ...each(instant, 'read_at billing_created_at'), amount_compute: figure }, 'id')

/**
 * One reader for both members of `research_compute`, so factors and strategies keep the same three
 * spans.
 */
const researchCompute = shaped(each(figure, 'compute_lifetime compute_last_365_days compute_last_7_days'))

/**
 * No member of a bill is required, so `filled` is what refuses a reply with nothing in it.
 */
export const readBill = needed(filled(bill))

/**
 * `entries` is required: a reply without it fails instead of passing for an account that has no
 * bills.
 */
export const readBillPage = needed(shaped<BillPage>({ entries: list(bill), next_cursor: figure }, 'entries'))

export const readNotificationPage = needed(
  shaped<NotificationPage>(
    { notifications: list(notification), ...each(figure, 'next_cursor read_watermark unread_count') },
    'notifications',
  ),
)

/**
 * The count is not required, so callers must expect it to be missing even when the reply passes.
 */
export const readUnread = needed(shaped<{ unread_count?: number }>({ unread_count: figure }))

/**
 * Only `days` is required. Missing `insights` become `{}`, so a screen can look up a figure there
 * without first asking whether the object exists, though the figure itself may be missing.
 */
export const readActivityDetail = needed(
  shaped<ActivityDetail>(
    {
      ...each(text, 'start_date end_date summary_status timezone'),
      updated_at: instant,
      days: list(shaped({ date: text, ...each(figure, 'compute tokens runs') }, 'date')),
      insights: orElse(
        {},
        shaped({
          ...each(figure, 'total_compute peak_daily_compute total_tokens peak_daily_tokens web_search_count'),
          ...each(figure, 'peak_daily_runs runs_today runs_last_7_days runs_last_30_days total_runs'),
          ...each(figure, 'average_runs_on_active_days active_days positive_return_runs versions_created'),
          ...each(figure, 'max_total_return max_peak_rss_bytes avg_peak_rss_bytes'),
          peak_daily_runs_date: text,
          most_used_model: shaped({ name: text, count: figure }),
          most_used_thinking: shaped({ id: text, count: figure }),
          research_compute: shaped(each(researchCompute, 'factor strategy')),
        }),
      ),
    },
    'days',
  ),
)
