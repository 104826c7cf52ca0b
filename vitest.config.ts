import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { configDefaults, defineConfig } from 'vitest/config'

const include = ['src/**/*.test.{ts,tsx}', 'tools/**/*.test.ts', 'tests/evenings/*.test.ts']

/** The files whose first line asks for a document to draw in. */
const drawing = readdirSync(join(import.meta.dirname, 'src'), { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.test\.tsx?$/.test(file))
  .map((file) => `src/${file.replaceAll('\\', '/')}`)
  .filter((file) =>
    readFileSync(join(import.meta.dirname, file), 'utf8').startsWith('// @vitest-environment'),
  )

export default defineConfig({
  test: {
    // Some write real files or start FFmpeg many times, which takes its time on a busy machine.
    testTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      { extends: true, test: { name: 'drawing', include: drawing } },
      {
        extends: true,
        test: {
          name: 'rules',
          include,
          exclude: [...configDefaults.exclude, ...drawing],
          // To load the sources anew for each file would take longer than all of its tests.
          isolate: false,
          setupFiles: 'tools/leave-tidy.ts',
        },
      },
    ],
  },
})
