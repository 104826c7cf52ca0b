import { defineConfig } from 'vitest/config'

/** Measurements: nothing else runs beside them. */
export default defineConfig({
  test: {
    include: ['{src,tests}/**/*.bench.ts'],
    fileParallelism: false,
    disableConsoleIntercept: true,
    testTimeout: 600_000,
    hookTimeout: 600_000,
  },
})
