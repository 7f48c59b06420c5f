export interface ShellSettings {
  os: 'android' | 'ios'
  colorScheme: 'light' | 'dark'
  storage: [key: string, text: string][]
  route?: string
}

/** What a test can do with the stand-in shell, as `window.shell`. */
export interface Shell {
  storage: Map<string, string>
  /** What the app asked of the system, such as "toast 已复制", "openURL https://…" or "quit". */
  calls: string[]
  topView(): HTMLIFrameElement | undefined
  route(): string | undefined
  pressBack(): void
  hide(): void
  show(): void
  setKeyboard(height: number): void
  setColorScheme(scheme: 'light' | 'dark'): void
}

declare global {
  interface Window {
    shellSettings: ShellSettings
    shell: Shell
  }
}
