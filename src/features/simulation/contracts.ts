/** What the main page and paper trading know of each other. */

export interface NextSimulationPageProps {
  /** Shown, and allowed to poll. True unless given. */
  active?: boolean
  /** The page starts on this account's detail instead of the list. */
  initialAccountId?: string
  availableWidth?: number
}

export interface NextSimulationPageHandle {
  /** True when the press closed something or led back to the account list. */
  handleBack(): boolean
}
