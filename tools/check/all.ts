/** `npm test`: every check of the project. */
import { availableParallelism } from 'node:os'
import { TEST_BUILDS } from '../../test/harness/builds'
import { buildForTests } from '../build/testBuilds'
import { scripts } from '../project'
import { exitOnSignals, runNode } from '../runNode'
import { createReport, runVitest, type Step } from './steps'

const nodeStep = (name: string, ...args: string[]): Step => ({ name, run: () => runNode(args) })

// Half of the cores for each of two queues: an overloaded machine makes tests with timers fail by chance.
const lanes = Math.max(1, Math.floor(availableParallelism() / 2))

const builds = TEST_BUILDS.map(name => ({ name: `build: ${name}`, run: () => buildForTests(name) }))
const staticChecks = [
  nodeStep('types: app', scripts.vueTsc, '--noEmit'),
  nodeStep('types: gateway, tools and tests', scripts.vueTsc, '--noEmit', '-p', 'tsconfig.node.json'),
  nodeStep('types: without browser names', scripts.tsx, 'tools/check/portableTypes.ts'),
  nodeStep('lint', scripts.eslint, '.', '--max-warnings=0'),
  nodeStep('format', scripts.prettier, '--check', '.'),
]
const unitTests = { name: 'unit tests', run: () => runVitest(['--minWorkers=1', `--maxWorkers=${lanes}`]) }
const builtAppTests = { name: 'tests of the built app', run: () => runVitest(['-c', 'vitest.built.config.ts']) }
const sizes = { ...nodeStep('sizes', scripts.tsx, 'tools/check/sizes.ts'), showsOutput: true }

exitOnSignals()
process.env.NO_COLOR = '1'
const { totals, failures, runStep, runSideBySide } = createReport()

await runStep(nodeStep('web twins: listed for the type check', scripts.tsx, 'tools/check/twinTypes.ts'))
const [areBuilt] = await Promise.all([runSideBySide(builds, lanes), runStep(unitTests)])
if (!areBuilt) console.log('Without the builds, the built app is neither tested nor measured.')
await Promise.all([areBuilt && runStep(builtAppTests), runSideBySide(staticChecks, Math.ceil(lanes / 2))])

if (areBuilt) await runStep(sizes)

// Once more at the end, which is all that is seen of a long log.
if (failures.length > 0) console.log(['Failed:', ...failures].join('\n  '))
console.log(`${totals.passed} passed, ${totals.failed} failed`)
process.exitCode = failures.length > 0 ? 1 : 0
