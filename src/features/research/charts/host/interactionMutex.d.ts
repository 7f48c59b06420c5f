/** The library's own way to keep its zoom components from reacting to gestures. It ships without types. */
declare module 'echarts/lib/component/helper/interactionMutex.js' {
  export function take(renderer: object, resource: 'globalPan', owner: string): void
  export function release(renderer: object, resource: 'globalPan', owner: string): void
}
