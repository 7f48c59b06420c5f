import { existsSync } from 'node:fs'
import path from 'node:path'

const isCommand = name =>
  (process.env.PATH ?? '').split(path.delimiter).some(folder => existsSync(path.join(folder, name)))

/** Whether the system has WebKitGTK, its driver and a screen in memory. Plain JavaScript: the installer needs it too. */
export const hasWebkit = () => ['WebKitWebDriver', 'Xvfb'].every(isCommand)
