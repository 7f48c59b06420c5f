import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

const root = import.meta.dirname

// Tests of the built app; test/README.md says how to run them.
export default defineConfig({
  resolve: { alias: { '@test': `${root}/test`, '@gateway': `${root}/gateway`, '@': `${root}/src` } },
  test: {
    include: ['test/{everySize,web,weixin,native}/**/*.test.ts'],
    setupFiles: ['test/harness/setup.ts'],
    testTimeout: 90_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    // Each file keeps a browser busy besides its own process.
    minWorkers: 1,
    maxWorkers: Math.ceil(availableParallelism() / 2),
  },
})
