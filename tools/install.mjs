// Installs what is missing. Plain JavaScript, because it runs before there is anything to run TypeScript with.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findChromium } from './chromium.mjs'
import { hasWebkit } from './webkit.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

const readJson = file => JSON.parse(readFileSync(file, 'utf8'))

function run(command) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  return spawnSync(command, { shell: true, stdio: 'inherit', env }).status === 0
}

function fail(message) {
  console.error(message)
  process.exit(1)
}

function arePackagesInstalled() {
  return Object.entries(readJson('package-lock.json').packages).every(([folder, { version, optional }]) => {
    // Optional packages are those of other systems; the empty name is the project itself.
    if (optional || folder === '') return true
    const manifest = `${folder}/package.json`
    return existsSync(manifest) && readJson(manifest).version === version
  })
}

const canInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version')

// Without a Chinese font every text is a row of boxes, with other widths than users see.
const installSystemPackages = names =>
  run(`apt-get update -qq && apt-get install -y -qq --no-install-recommends ${names} fonts-noto-cjk`)

function installChromium() {
  if (!canInstall)
    fail('The tests need Chromium: install it (Debian: sudo apt-get install chromium) or set CHROMIUM_PATH.')

  console.log('Installing Chromium…')
  if (!installSystemPackages('chromium-headless-shell'))
    fail('Chromium could not be installed: install it yourself or set CHROMIUM_PATH.')
}

function installWebkit() {
  if (canInstall) console.log('Installing WebKitGTK…')
  if (!canInstall || !installSystemPackages('webkit2gtk-driver xvfb'))
    console.log("Without WebKitGTK and Xvfb the tests in Safari's engine are skipped.")
}

if (!arePackagesInstalled()) {
  console.log('Installing packages…')
  if (!run('npm ci --include=dev --no-audit --no-fund')) fail('The packages could not be installed.')
}
if (process.argv.includes('--chromium') && !findChromium()) installChromium()
if (process.argv.includes('--webkit') && !hasWebkit()) installWebkit()
