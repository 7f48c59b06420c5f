/**
 * Makes test builds and runs tests against them.
 *
 *   npm run test:built -- web test/web/start.test.ts   builds "web", then runs that file
 *   npm run test:built -- test/web/start.test.ts       runs it against the builds that are there
 *   npm run test:built                                 builds and runs everything
 *   npm run build:test -- web web-kit                  only builds
 */
import { buildDirectory, TEST_BUILDS, type TestBuild } from '../../test/harness/builds'
import { buildForTests } from '../build/testBuilds'
import { scripts } from '../project'
import { exitOnSignals, runNode } from '../runNode'

const isTestBuild = (name: string): name is TestBuild => TEST_BUILDS.some(known => known === name)

const args = process.argv.slice(2).filter(arg => arg !== '--build-only')
const builds = args.length > 0 ? args.filter(isTestBuild) : TEST_BUILDS
const vitestArgs = args.filter(arg => !isTestBuild(arg))

async function buildAndReport(name: TestBuild) {
  const { ok, output } = await buildForTests(name)
  console.log(ok ? `Built ${buildDirectory(name)}` : `The build "${name}" failed:\n${output}`)
  return ok
}

exitOnSignals()
const outcomes = await Promise.all(builds.map(buildAndReport))
if (outcomes.includes(false)) process.exit(1)

if (!process.argv.includes('--build-only')) {
  const { ok } = await runNode([scripts.vitest, 'run', '-c', 'vitest.built.config.ts', ...vitestArgs], { isLive: true })
  process.exitCode = ok ? 0 : 1
}
