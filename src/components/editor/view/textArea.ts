import type { PropType } from 'vue'
import type { TextRange } from '../text/blocks'

/** The properties of CodeTextArea, shared by its web and its non-web form. */
export const textAreaProps = {
  text: { type: String, required: true },
  /** Where the caret is asked to stand; null once the user has moved on. */
  selection: { type: Object as PropType<TextRange | null>, default: null },
  isEditing: Boolean,
  wrapLines: Boolean,
} as const

export const textAreaEmits = {
  typed: (text: string) => typeof text === 'string',
  focused: () => true,
  blurred: () => true,
}

export const TEXT_AREA_LABEL = '代码编辑'
