// The framework's native runtime ships without types.
declare module '@dcloudio/uni-app-plus/dist/uni.runtime.esm.js' {
  const service: { uni: object; __registerApp(root: unknown): void }
  export default service
}

declare module '@dcloudio/uni-app-plus/dist/uni.vue.js' {
  export function initApp(app: unknown): void
}
