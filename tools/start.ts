/** `npm start`: builds the web app for a local gateway and runs that gateway. PORT chooses its port. */
import { build, settingsForGateway } from './build/compile'
import { freePort } from './freePort'
import { inProject, scripts } from './project'
import { exitOnSignals, runNode } from './runNode'

// Not dist/build: this build calls a loopback address and must never be taken for a release.
const webRoot = inProject('dist/local')

exitOnSignals()
const port = await freePort(Number(process.env.PORT || 8080))

console.log('Building the web app…')
const built = await build('web', { outDir: webRoot, env: settingsForGateway(`http://127.0.0.1:${port}`) })
if (!built.ok) {
  console.error(built.output)
  process.exit(1)
}

const gateway = [scripts.tsx, 'gateway/main.ts', '--port', String(port), '--web-root', webRoot]
const { ok } = await runNode(gateway, { isLive: true })
process.exitCode = ok ? 0 : 1
