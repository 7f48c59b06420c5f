/** What the main page and the market know of each other. */

export interface NextMarketProps {
  /** Shown, and allowed to poll. True unless given. */
  active?: boolean
  /** The instrument to open first. */
  initialSymbol?: string
  /** "future" or "etf"; anything else means "stock". */
  initialMarket?: string
}

export interface NextMarketHandle {
  /** True when the press folded the quote details or led back to the instrument list. */
  handleBack(): boolean
}
