/** The market API and its broker. Prices move during trading hours and rest at the close outside them. */
import type { Server } from 'node:http'
import { limitOf } from '../core/paging'
import { Refusal, type Routes } from '../core/routes'
import { findInstrument, Instruments, type Instrument } from '../prices/instruments'
import { createBroker } from './broker'
import { contextOf } from './context'
import { klinesOf } from './klines'
import { closeQuoteOf, snapshotOf, tickOf, topicOf } from './quotes'
import { adjacentTradingDay, openedDay } from './sessions'
import { Tape } from './tape'

/**
 * Trades are planned two seconds apart, so within a session about one beat in four finds something
 * new for an instrument.
 */
const BEAT_MS = 500
const MAX_KLINES = 500

/**
 * Routes and the timer both reach trades through tapeOf, which plays a tape up to the market's
 * clock and publishes what moved. The server is shared with the broker, which takes its upgrades.
 */
export function createMarket({ routes, server }: { routes: Routes; server: Server }) {
  const broker = createBroker(server)
  // Keyed by symbol and day. Keeping the tapes preserves how far each was played and the trades
  // that were pushed onto it.
  const tapes = new Map<string, Tape>()
  let stoppedAt: number | undefined

  const now = () => stoppedAt ?? Date.now()
  const announce = (tape: Tape) => broker.publish(topicOf(tape.instrument), tickOf(tape))

  /** Played up to now. Whoever moves it announces it, so that no reply is ahead of the socket. */
  function tapeOf(instrument: Instrument, day?: string): Tape {
    const tapeDay = day ?? openedDay(instrument, now())
    const key = `${instrument.symbol} ${tapeDay}`
    const tape = tapes.get(key) ?? new Tape(instrument, tapeDay)
    tapes.set(key, tape)
    // Playing comes first in the condition because a tape of a named past day must be played too.
    // It is not announced: its topic carries no day, and subscribers would take an old price for
    // the current one. However many trades were caught up, one tick goes out.
    if (tape.playUntil(now()) && day === undefined) announce(tape)
    return tape
  }

  function serve(kind: string, answer: (tape: Tape, query: URLSearchParams) => unknown) {
    routes.add('GET', `market/${kind}`, ({ query }) => {
      const instrument = findInstrument(query.get('symbol') ?? '')
      // A symbol that is not found yields undefined here, while an absent market parameter yields
      // null, so the two do not match and the request is refused as well.
      if (instrument?.market !== query.get('market') || instrument.market === 'index') {
        throw new Refusal(404, 'instrument_not_found', '未找到该证券')
      }
      return answer(tapeOf(instrument), query)
    })
  }

  serve('context', tape => contextOf(tape.instrument, tape.day))
  serve('snapshot', tape => snapshotOf(tape, now()))
  // Until today's close the quote comes from the trading day before. At 14:00 on a Wednesday that
  // is Tuesday's tape; from 15:00 on a stock answers with Wednesday's own.
  serve('close-quote', tape =>
    closeQuoteOf(now() >= tape.closesAt ? tape : tapeOf(tape.instrument, adjacentTradingDay(tape.day, -1))),
  )
  serve('intraday', ({ day, minutes, previousClose, instrument }) => ({
    trading_date: day,
    bars: minutes,
    prev_close: previousClose,
    prev_settlement: instrument.product && previousClose,
  }))
  serve('klines', (tape, query) => ({
    bars: klinesOf(tape, query.get('period') ?? '', limitOf(query, 160, MAX_KLINES), day =>
      tapeOf(tape.instrument, day),
    ),
  }))

  const beat = setInterval(() => {
    const topics = broker.topics()
    Instruments.filter(instrument => topics.includes(topicOf(instrument))).forEach(instrument => tapeOf(instrument))
  }, BEAT_MS)

  return {
    broker,
    /** Stops the market's clock at this time. Turning it back forgets the pushed ticks. */
    setClock(time: number): void {
      // A tape can only be played forwards, so going back needs new ones. Going forward keeps
      // them, pushed trades included.
      if (time < now()) tapes.clear()
      stoppedAt = time
    },
    /** One trade, now, also outside trading hours. */
    pushTick(symbol: string, price: number, volume = 100): void {
      // Fetching the tape first plays and announces the planned trades that are due, so the pushed
      // one comes last and sets the price.
      const tape = tapeOf(findInstrument(symbol)!)
      tape.trade({ time: now(), price, volume })
      announce(tape)
    },
    close(): void {
      clearInterval(beat)
      broker.close()
    },
  }
}
