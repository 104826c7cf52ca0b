import { defineConfig } from 'vitest/config'

/** Whole-application tests: each file starts the built player, so that few of them run side by side. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    maxWorkers: 3,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
