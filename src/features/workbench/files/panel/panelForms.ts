/** All that the panel does differently beside the chat and in its own section. */
interface PanelForm {
  /** Above the panel. Without one the directory pane has a heading, which carries its buttons. */
  hasToolbar: boolean
  /** On "typing" the search row is opened from the heading; on "request" it always shows and has a button. */
  searchesOn: 'typing' | 'request'
  hasFileStrip: boolean
  /** The document menu, the switch to a markdown file's source, line wrapping and the font size. */
  hasDocumentTools: boolean
  saveStatusPlace: 'line' | 'footer'
  compareLabel: string
  /** Shows a batch while it runs and sums it up afterwards. Otherwise it shows only when it has halted. */
  reportsProgress: boolean
}

export const PanelForms: Record<'hosted' | 'standAlone', PanelForm> = {
  hosted: {
    hasToolbar: false,
    searchesOn: 'typing',
    hasFileStrip: false,
    hasDocumentTools: false,
    saveStatusPlace: 'footer',
    compareLabel: '比较服务端内容',
    reportsProgress: false,
  },
  standAlone: {
    hasToolbar: true,
    searchesOn: 'request',
    hasFileStrip: true,
    hasDocumentTools: true,
    saveStatusPlace: 'line',
    compareLabel: '查看服务端内容',
    reportsProgress: true,
  },
}
