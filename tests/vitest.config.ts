import { availableParallelism, networkInterfaces } from 'node:os'
import { configDefaults, defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Phones need an address of this machine that is not its loopback. */
const hasNetwork = Object.values(networkInterfaces()).some((addresses) =>
  addresses?.some(({ family, internal }) => family === 'IPv4' && !internal),
)
if (!hasNetwork) console.warn('This machine has no network: phones are not tried.')

/** Folders whose tests hear long stretches of music, the longest first. */
const LONG = ['sync', 'timecode', 'audio', 'schedule', 'player', 'remote']

const place = ({ moduleId }: TestSpecification) => {
  const at = LONG.findIndex((folder) => moduleId.includes(`/tests/${folder}/`))
  return at < 0 ? LONG.length : at
}

/** What takes long begins first: else one processor would work on it alone at the end. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    return (await super.sort(files)).sort((a, b) => place(a) - place(b))
  }
}

/** Whole-application tests: each file starts the built player, which needs processors for itself. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    exclude: [
      ...configDefaults.exclude,
      'tests/evenings/**',
      ...(hasNetwork ? [] : ['tests/phone/**', 'tests/remote/**']),
    ],
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
    sequence: { sequencer: LongestFirst },
    // Each file has its own players; what steers them is loaded once.
    isolate: false,
    // A machine that is busy for a moment drops sound and touches; what fails each time is a fault.
    retry: 2,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // The window draws a moment after the hand, and a busy machine later still.
    expect: { poll: { timeout: 15_000 } },
  },
})
