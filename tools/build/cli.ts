/*
 * Builds one platform, or watches it if the mode is `watch`, and turns the outcome into the exit
 * code.
 */
import { exitOnSignals } from '../runNode'
import { build, isPlatform, watch } from './compile'

const [mode, platform] = process.argv.slice(2)
if (!isPlatform(platform)) throw new Error('Usage: cli.ts build|watch web|weixin|app')

exitOnSignals()
const { ok } = mode === 'watch' ? await watch(platform) : await build(platform, { isLive: true })
process.exitCode = ok ? 0 : 1
