import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { JsonTestResults } from 'vitest/reporters'
import { scripts } from '../project'
import { runNode, type RunResult } from '../runNode'
import { createTicker } from './ticker'

export interface Outcome extends RunResult {
  /** The tests of a step. A step without any counts as one. */
  tests?: { passed: number; failed: number; failedNames: string[] }
}

export interface Step {
  name: string
  run(): Promise<Outcome>
  /** A step that succeeds is silent, unless its output is the point. */
  showsOutput?: boolean
}

/** Runs steps, tells of each as it ends, and keeps count. */
export function createReport() {
  const totals = { passed: 0, failed: 0 }
  const failures: string[] = []
  const ticker = createTicker()

  async function runStep(step: Step) {
    const startedAt = Date.now()
    ticker.begin(step.name)
    const { ok, output, tests } = await step.run().catch((error): Outcome => ({ ok: false, output: String(error) }))
    ticker.end(step.name)
    const seconds = `${Math.round((Date.now() - startedAt) / 1000)} s`
    const counts = tests ? `  ${tests.passed} of ${tests.passed + tests.failed} tests` : ''
    console.log(`${ok ? 'ok    ' : 'FAILED'}  ${step.name.padEnd(34)}${seconds.padStart(6)}${counts}`)
    if (!ok || step.showsOutput) console.log(`\n${output.trimEnd().replace(/^/gm, '        ')}\n`)

    totals.passed += tests?.passed ?? Number(ok)
    // A test file that cannot be loaded fails its step without a single failed test.
    totals.failed += Math.max(tests?.failed ?? 0, Number(!ok))
    if (!ok) failures.push(step.name, ...(tests?.failedNames ?? []).map(name => `  ${name}`))
    return ok
  }

  /** Starts the steps in order, `lanes` at a time, and answers whether all succeeded. */
  async function runSideBySide(steps: Step[], lanes: number) {
    const waiting = [...steps]
    const results: boolean[] = []
    async function work() {
      for (let step = waiting.shift(); step; step = waiting.shift()) results.push(await runStep(step))
    }
    await Promise.all(Array.from({ length: lanes }, work))
    return results.every(Boolean)
  }

  return { totals, failures, runStep, runSideBySide }
}

export async function runVitest(args: string[]): Promise<Outcome> {
  const folder = mkdtempSync(path.join(tmpdir(), 'mirt-results-'))
  const file = path.join(folder, 'results.json')
  try {
    const reporters = ['--reporter=dot', '--reporter=json', `--outputFile.json=${file}`]
    const result = await runNode([scripts.vitest, 'run', ...reporters, ...args])
    if (!existsSync(file)) return result
    const results: JsonTestResults = JSON.parse(readFileSync(file, 'utf8'))
    const tests = { passed: results.numPassedTests, failed: results.numFailedTests, failedNames: failedNames(results) }
    return { ...result, tests }
  } finally {
    rmSync(folder, { recursive: true })
  }
}

function failedNames({ testResults }: JsonTestResults): string[] {
  return testResults.flatMap(({ name, assertionResults }) =>
    assertionResults
      .filter(test => test.status === 'failed')
      .map(test => `${path.relative('.', name)}: ${test.title} (${test.failureMessages?.[0]?.split('\n')[0]})`),
  )
}
