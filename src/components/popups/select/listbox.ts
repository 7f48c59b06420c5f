import type { PropType } from 'vue'
import type { RowReveal } from './selectList'

/** The properties of SelectListbox, shared by its web and its non-web form. */
export const listboxProps = {
  listId: { type: String, required: true },
  label: { type: String, required: true },
  /** The element id of the highlighted option. */
  activeId: String,
  height: { type: Number, required: true },
  reveal: { type: Object as PropType<RowReveal>, required: true },
} as const
