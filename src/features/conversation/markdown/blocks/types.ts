import type { ColorTheme } from '@/components/colors/themeTokens'
import type { Reference } from '../../model/referenceLinks'
import type { ColumnAlignment } from '../converter/tables'
import type { MarkdownImage } from '../objects/images'
import type { WebsiteLink } from '../objects/websiteLinks'

/** What cannot live inside a rich-text view, because it takes taps or loads something. */
export type InlineObject =
  | { kind: 'image'; image: MarkdownImage }
  | { kind: 'website'; website: WebsiteLink }
  | { kind: 'reference'; reference: Reference; label: string; skill: boolean }

/** An HTML run closes every element it opens. */
export type InlinePart = { kind: 'html'; html: string } | InlineObject

interface MessageTableCell {
  parts: InlinePart[]
  align: ColumnAlignment
}

export interface ListRow {
  depth: number
  marker?: string
  heading?: number
  parts: InlinePart[]
}

export interface TableBlock {
  kind: 'table'
  headers: MessageTableCell[]
  rows: MessageTableCell[][]
}

export interface RowsBlock {
  kind: 'list' | 'quote'
  rows: ListRow[]
}

/** A stretch without objects stays markdown; only one that holds some is given structure. */
export type MessageBlock =
  | { kind: 'markdown'; content: string }
  | { kind: 'heading'; level: number; parts: InlinePart[] }
  | { kind: 'paragraph'; parts: InlinePart[] }
  | TableBlock
  | RowsBlock

/** Blocks carry both: HTML styled for the theme, and the names and icons of websites. */
export interface ParseContext {
  theme: ColorTheme
  websiteSources?: unknown
}
