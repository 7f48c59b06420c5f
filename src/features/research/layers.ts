/** The view's own dialogs stand above both drawers. Of two on this layer, the later in the template is on top. */
export const DIALOG_LAYER = 'calc(var(--z-symbol-drawer) + 10)'
