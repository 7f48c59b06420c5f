import type { ColorTheme } from '@/components/colors/themeTokens'
import type { Reference } from '../../model/referenceLinks'
import type { ColumnAlignment } from '../converter/tables'
import type { MarkdownImage } from '../objects/images'
import type { WebsiteLink } from '../objects/websiteLinks'
import type { PieceMemory } from './pieces'

/** What cannot live inside a rich-text view, because it takes taps or loads something. */
export type InlineObject =
  | { kind: 'image'; image: MarkdownImage }
  | { kind: 'website'; website: WebsiteLink }
  | { kind: 'reference'; reference: Reference; label: string; skill: boolean }

/** An HTML run closes every element it opens. */
export type InlinePart = { kind: 'html'; html: string } | InlineObject

export interface MessageTableCell {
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
  /** The rows, in pieces. */
  pieces: MessageTableCell[][][]
}

/** A table without objects. */
export interface HtmlTableBlock {
  kind: 'htmlTable'
  head: string
  /** Of the columns, in px, without the room around their texts. */
  widths: number[]
  /** Rows. */
  pieces: string[]
}

export interface CodeBlock {
  kind: 'code'
  /** Each but the last ends with a line feed. */
  pieces: string[]
}

export interface RowsBlock {
  kind: 'list' | 'quote'
  rows: ListRow[]
}

/**
 * A stretch without objects stays markdown; one that holds some is given structure. So are tables and code, which keep
 * their place when they were scrolled sideways, and grow without being drawn anew.
 */
export type MessageBlock =
  | { kind: 'markdown'; content: string }
  | { kind: 'heading'; level: number; parts: InlinePart[] }
  | { kind: 'paragraph'; parts: InlinePart[] }
  | TableBlock
  | HtmlTableBlock
  | CodeBlock
  | RowsBlock

/** Blocks carry both: HTML styled for the theme, and the names and icons of websites. */
export interface TextLook {
  theme: ColorTheme
  websiteSources?: unknown
}

export interface ParseContext extends TextLook {
  memory: PieceMemory
}
