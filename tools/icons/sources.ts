/** Where each icon of the app comes from. Names that are not listed here do not ship. */

/** The base names in the order of the table. */
export const IconNames = `
  book-open square-terminal scissors clipboard-paste loader-circle circle circle-alert circle-stop git-fork
  chart-column settings-2 calendar calendar-clock panel-right-close file-plus folder-plus folder-open
  panel-right-open paperclip bell chevrons-left chevrons-right home chat message-square strategies factors settings
  tasks profile back menu add send chevron chevron-left chevron-right arrow-down arrow-right close edit archive
  delete pin search save filter sliders more code layers atom activity alert-triangle briefcase flask file-input
  folder file-text history line-chart chart-line list-checks play play-circle pause target trending-up zap copy
  thumbs-up thumbs-down check check-check share sparkles brain package wrench retry download expand shrink info
  paper-plane velmora-workflow globe minus
`
  .trim()
  .split(/\s+/)

/** Our name, and the name of its drawing where that differs. A drawing is our own or else Lucide's. */
export const DrawingNames: Record<string, string> = {
  home: 'activity',
  chat: 'message-square',
  strategies: 'sparkles',
  factors: 'atom',
  tasks: 'calendar-clock',
  profile: 'user-round',
  back: 'arrow-left',
  add: 'plus',
  send: 'arrow-up',
  chevron: 'chevron-down',
  close: 'x',
  edit: 'pencil',
  delete: 'trash',
  filter: 'sliders-horizontal',
  sliders: 'sliders-horizontal',
  more: 'ellipsis',
  code: 'code-xml',
  'alert-triangle': 'triangle-alert',
  flask: 'flask-conical',
  'line-chart': 'chart-line',
  'play-circle': 'circle-play',
  retry: 'refresh-cw',
  expand: 'maximize-2',
  shrink: 'minimize-2',
  'paper-plane': 'send',
}

/** A V whose rising arm ends in a node: research that leads somewhere. The logo files are made of it too. */
export const BrandMark = '<path d="M2.5 5l8.5 15 6.5-11.5"/><path d="M8.5 5l2.5 4.4"/><circle cx="19" cy="6" r="2.5"/>'

export const OwnDrawings: Record<string, string> = {
  'velmora-workflow': BrandMark,
  'settings-2': '<path d="M10 7h10M4 17h10"/><circle cx="7" cy="7" r="3"/><circle cx="17" cy="17" r="3"/>',
  sparkles:
    '<path d="M12 3l1.7 5.4a3 3 0 0 0 1.9 1.9L21 12l-5.4 1.7a3 3 0 0 0-1.9 1.9L12 21l-1.7-5.4a3 3 0 0 0-1.9-1.9L3 12l5.4-1.7a3 3 0 0 0 1.9-1.9z"/>' +
    '<path d="M20 2v4M18 4h4M4 18v4M2 20h4"/>',
}

/** Our file in static/model-icons, and the mark of @lobehub/icons-static-svg that it is a copy of. */
export const VendorMarks: Record<string, string> = {
  bytedance: 'bytedance-color',
  deepseek: 'deepseek-color',
  zhipu: 'zhipu-color',
  kimi: 'kimi-color',
  qwen: 'qwen-color',
  claude: 'claude-color',
  openai: 'openai',
  grok: 'grok',
}
