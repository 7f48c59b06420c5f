/** `npm run bench`: every benchmark of this folder, one after another. `npm run bench -- markdown` picks by name. */
import { readdirSync } from 'node:fs'
import { buildForTests } from '../build/testBuilds'
import { inProject, scripts } from '../project'
import { exitOnSignals, runNode } from '../runNode'

const [wanted = ''] = process.argv.slice(2)
const files = readdirSync(inProject('tools/bench')).filter(file => file.endsWith('.bench.ts') && file.includes(wanted))

exitOnSignals()
for (const { ok, output } of await Promise.all([buildForTests('web'), buildForTests('web-kit')])) {
  if (!ok) throw new Error(`A build failed:\n${output}`)
}
for (const file of files) {
  console.log(`\n${file}`)
  const { ok } = await runNode([scripts.tsx, `tools/bench/${file}`], { isLive: true })
  if (!ok) process.exitCode = 1
}
