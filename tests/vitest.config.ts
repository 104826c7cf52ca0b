import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

/** Whole-application tests: each file starts the built player, which needs a few processors for itself. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 4)),
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // The window draws a moment after the hand, and a busy machine later still.
    expect: { poll: { timeout: 15_000 } },
  },
})
