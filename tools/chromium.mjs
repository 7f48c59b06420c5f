import { existsSync } from 'node:fs'
import path from 'node:path'

// The headless shell first: it costs half of what a whole browser does.
const COMMANDS = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
const USUAL_PLACES = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

/** The system's Chromium, or the one that CHROMIUM_PATH names. Plain JavaScript: the installer needs it too. */
export function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  const onPath = COMMANDS.flatMap(command => folders.map(folder => path.join(folder, command)))
  return [...onPath, ...USUAL_PLACES].find(file => existsSync(file))
}
