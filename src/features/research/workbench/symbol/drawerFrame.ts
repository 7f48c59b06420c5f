/** The drawer's frame, which on the web also stands while its code is still loading. */
export const SymbolDrawerFrame = {
  label: '标的 K 线与成交',
  closeLabel: '关闭标的详情',
  placement: 'side',
  width: 1100,
  layer: 'var(--z-symbol-drawer)',
} as const
