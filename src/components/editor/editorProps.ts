import type { FontSize } from '@/stores/fontSize'
import type { CodeLanguage } from './text/tokenize'

export interface CodeError {
  line: number
  message: string
}

export interface CodeEditorProps {
  /** Write each update back at once and unaltered: any other value counts as a new document and ends the history. */
  modelValue: string
  language?: CodeLanguage
  languageLabel?: string
  readonly?: boolean
  disabled?: boolean
  /** Gives the search bar and the undo history. */
  searchable?: boolean
  hideSave?: boolean
  hideToolbar?: boolean
  /** Without a frame of its own. */
  flat?: boolean
  errors?: readonly CodeError[]
  /** "md" follows the app's font size. */
  fontSize?: FontSize
  wrapLines?: boolean
  /** The text grows while it arrives, and is revealed bit by bit. */
  streaming?: boolean
  followLatestLine?: boolean
  /** Reveals faster. */
  replay?: boolean
  /** As tall as its text. */
  autoGrow?: boolean
  /** The height of the code, such as "280px". A percentage is that of the whole editor in its parent. */
  fixedHeight?: string
  /** In px, for an editor whose height follows its lines. */
  minHeight?: number
}

export interface CodeEditorHandle {
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** Selects a line, or the range between two offsets on it, and scrolls there. */
  jumpLine(line: number, start?: number, end?: number): void
  undo(): void
  redo(): void
  openSearch(): void
}
