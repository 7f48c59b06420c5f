/** `npm run dev`: the web app with hot reload, in front of a local gateway. */
import { SAMPLE_PASSWORD, SampleUsers } from '../gateway/accounts/accounts'
import { startGateway } from '../gateway/index'
import { settingsForGateway, watch } from './build/compile'
import { freePort } from './freePort'
import { exitOnSignals } from './runNode'

/** Slow enough to watch the agent work. */
const AGENT_PACE_MS = 60

exitOnSignals()
const gateway = await startGateway({ agentPaceMs: AGENT_PACE_MS })
const port = await freePort(5173)
console.log(`Sign in as ${SampleUsers[0].phone} with the password ${SAMPLE_PASSWORD}`)

// The app calls the development server, which passes the calls on: see vite.config.ts.
const { ok } = await watch('web', {
  ...settingsForGateway(`http://127.0.0.1:${port}`),
  MIRT_DEV_PORT: String(port),
  MIRT_DEV_GATEWAY: gateway.url,
})
await gateway.close()
process.exitCode = ok ? 0 : 1
