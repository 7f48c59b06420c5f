/** Runs the local gateway until it is interrupted: `tsx gateway/main.ts [--port N] [--web-root DIR]`. */
import { parseArgs } from 'node:util'
import { SAMPLE_PASSWORD, SampleUsers, SMS_CODE } from './accounts/accounts'
import { startGateway } from './index'

/** Slow enough to watch the agent work. */
const AGENT_PACE_MS = 60

const { values } = parseArgs({ options: { port: { type: 'string', default: '8080' }, 'web-root': { type: 'string' } } })
const gateway = await startGateway({
  port: Number(values.port),
  webRoot: values['web-root'],
  agentPaceMs: AGENT_PACE_MS,
})

console.log(`
  Open       ${gateway.url}/
  Phone      ${SampleUsers[0].phone}
  Password   ${SAMPLE_PASSWORD}
  SMS code   ${SMS_CODE}

  The agent is scripted, and all prices and results are made up. Send "演示" to watch a whole run.
  Everything is kept in memory only. Ctrl+C stops the gateway.
`)
