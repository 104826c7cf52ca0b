import { availableParallelism, networkInterfaces } from 'node:os'
import { configDefaults, defineConfig } from 'vitest/config'

/** Phones need an address of this machine that is not its loopback. */
const hasNetwork = Object.values(networkInterfaces()).some((addresses) =>
  addresses?.some(({ family, internal }) => family === 'IPv4' && !internal),
)
if (!hasNetwork) console.warn('This machine has no network: phones are not tried.')

/** Whole-application tests: each file starts the built player, which needs a few processors for itself. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    exclude: [...configDefaults.exclude, ...(hasNetwork ? [] : ['tests/phone/**', 'tests/remote/**'])],
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 4)),
    // A machine that is busy for a moment drops sound and touches; what fails each time is a fault.
    retry: 2,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // The window draws a moment after the hand, and a busy machine later still.
    expect: { poll: { timeout: 15_000 } },
  },
})
