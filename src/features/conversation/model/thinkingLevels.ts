export const ThinkingLevelLabels = {
  off: '关闭',
  minimal: '最少',
  low: '较少',
  medium: '中等',
  high: '较高',
  xhigh: '极高',
  max: '最高',
}
