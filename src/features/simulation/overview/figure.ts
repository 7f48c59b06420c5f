import type { SignTone } from '../format/numbers'

/** One cell of the indicators or of the exposure. */
export interface Figure {
  label: string
  /** Its id in the glossary. With one, the label opens the explanation. */
  metric?: string
  value: number | null
  text: string
  tone?: SignTone
  /** Under the value; may be empty. */
  note: string
  /** Set when there are too few trading days for the figure. */
  gapHint?: string | null
}
