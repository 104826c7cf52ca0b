import { afterAll, vi } from 'vitest'

// Many test files run in one process: none leaves its own clock or its stand-ins to the next.
afterAll(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})
