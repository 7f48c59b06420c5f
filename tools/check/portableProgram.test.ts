/*
 * Writes two small modules to a temporary folder and checks only the shared one. Its import pulls
 * the platform module into the program, yet that module's use of `document` must not be reported.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { portabilityErrors } from './portableProgram'

it('refuses what a phone lacks in a shared module, but not in the platform module it imports', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'mirt-types-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const shared = path.join(folder, 'shared.ts')
  writeFileSync(path.join(folder, 'platform.ts'), 'export const title = (): string => document.title')
  writeFileSync(
    shared,
    `import { title } from './platform'
     setTimeout(() => console.warn(title()), 0)
     new URL('https://example.invalid')
     title().replaceAll('a', 'b')`,
  )

  // `setTimeout` and `console` pass because the shared globals declare them; `replaceAll` came
  // after ES2020.
  expect(portabilityErrors([shared])).toEqual([
    expect.stringContaining("'URL'"),
    expect.stringContaining("'replaceAll'"),
  ])
}, 60_000)
