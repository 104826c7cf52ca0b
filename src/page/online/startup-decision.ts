import type { Stop } from '#shared/scope'

/**
 * Gives a request a fixed time: at its end, never earlier, `publish` gets what has arrived, or null.
 * So a slow service never holds the start, and a quick one never makes it flicker.
 */
export function holdStartupDecision<T>(
  request: () => T | null | Promise<T | null>,
  publish: (decision: T | null) => void,
  duration = 2000,
): Stop {
  let active = true
  let candidate: T | null = null

  const timer = setTimeout(() => {
    if (!active) return
    active = false
    publish(candidate)
  }, duration)

  Promise.resolve()
    .then(request)
    .then(
      (answer) => {
        if (active) candidate = answer
      },
      () => {},
    )

  return () => {
    active = false
    clearTimeout(timer)
  }
}
