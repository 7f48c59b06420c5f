/** The app's one connection to the market's broker: open while anything is subscribed, and mended when it breaks. */
import { AppConfig } from '@/platform/config'
import { attempt } from '@/utils/attempt'
import { Retries } from '@/utils/retries'
import { normalizeMarketTick } from '../quotes/marketTick'
import type { MarketTick } from '../quotes/types'
import { openBrokerLink, type BrokerLink } from './brokerLink'
import { subscribeFrame, unsubscribeFrame, type StompFrame } from './stompFrames'
import { destinationOf, type TickSource } from './topics'

export type MarketSocketState = 'idle' | 'connecting' | 'connected' | 'disconnected' | 'error'

export interface MarketSubscription extends TickSource {
  id: string
  /** Hears the payloads that have a price. */
  listener?(tick: MarketTick, payload: unknown): void
  /** Hears every payload, and first. */
  rawListener?(payload: unknown): void
}

/**
 * The delay doubles with consecutive failures: 1, 2, 4, 8, 16 s, then 30 s, because 32 s exceeds
 * the limit.
 */
const FIRST_RECONNECT_MS = 1000
const LONGEST_RECONNECT_MS = 30_000

/**
 * Listeners hear changes from the moment they are added, not the present state.
 */
export const marketSocketStateListeners = new Set<(state: MarketSocketState) => void>()

/**
 * Outlives the single link, which is how subscriptions are restored after a reconnect.
 */
const marketSubscriptions = new Map<string, MarketSubscription>()
let marketSocketState: MarketSocketState = 'idle'
let link: BrokerLink | null = null
let reconnectTimer: ReturnType<typeof setTimeout> | undefined
const retries = new Retries()

const marketSocketUrl = () => AppConfig.marketWsUrl.trim()

const frameFor = (subscription: MarketSubscription) => subscribeFrame(subscription.id, destinationOf(subscription))

function setMarketSocketState(state: MarketSocketState) {
  marketSocketState = state
  marketSocketStateListeners.forEach(listener => listener(state))
}

/**
 * Runs at every CONNECTED, since a new socket knows nothing of earlier subscriptions. This also
 * sends those made while connecting.
 */
function subscribeAll() {
  retries.noteConnected()
  setMarketSocketState('connected')
  link?.sendFramesWithRetry([...marketSubscriptions.values()].map(frameFor))
}

function deliver({ headers, body }: StompFrame) {
  // The frame reader has already unescaped the header, so "a\cb" finds the id "a:b".
  const subscription = marketSubscriptions.get(headers.get('subscription') ?? headers.get('destination') ?? '')
  const payload: unknown = attempt(() => JSON.parse(body))
  // Covers broken JSON as well as a literal null.
  if (!subscription || payload == null) return
  subscription.rawListener?.(payload)
  // The payload is normalized only when someone listens for ticks; a payload that yields no tick
  // ends with the raw listener.
  const tick = subscription.listener && normalizeMarketTick(payload)
  if (tick) subscription.listener?.(tick, payload)
}

function reconnectLater() {
  // Must come before the timer is set, because connectMarketSocket does nothing while a link
  // exists.
  link = null
  clearTimeout(reconnectTimer)
  const delayMs = Math.min(LONGEST_RECONNECT_MS, FIRST_RECONNECT_MS * 2 ** retries.noteFailure())
  reconnectTimer = setTimeout(connectMarketSocket, delayMs)
  setMarketSocketState('disconnected')
}

function connectMarketSocket() {
  // A second subscription during the handshake shares the link. So does a reconnect timer that
  // fires after a new subscription has already connected.
  if (link) return
  setMarketSocketState('connecting')
  link = openBrokerLink(marketSocketUrl(), { onConnected: subscribeAll, onMessage: deliver, onLost: reconnectLater })
  // No timer is set here; the next subscription makes the next attempt.
  if (!link) setMarketSocketState('error')
}

function release(id: string) {
  // Sent before the link is closed. Without a connection the broker has nothing to end.
  if (marketSocketState === 'connected') link?.sendMarketFrame(unsubscribeFrame(id))
  marketSubscriptions.delete(id)
  if (marketSubscriptions.size > 0) return
  // Otherwise a pending reconnect would open a socket that nobody needs.
  clearTimeout(reconnectTimer)
  link?.close()
  link = null
  setMarketSocketState('idle')
}

/** Replaces a subscription with the same id. Answers the function that ends it. */
export function subscribeMarketTicks(subscription: MarketSubscription): () => void {
  marketSubscriptions.set(subscription.id, subscription)
  // Before CONNECTED the frame is not sent; the subscription waits in the map for subscribeAll.
  if (marketSocketState === 'connected') link?.sendMarketFrame(frameFor(subscription))
  else connectMarketSocket()
  return () => release(subscription.id)
}
