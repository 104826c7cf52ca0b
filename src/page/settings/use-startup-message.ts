import { useEffect, useState } from 'react'
import { holdStartupDecision } from '../shell/startup-decision'

/** Holds the splash until the library is restored and the announcement of this start is decided. */
export function useStartupMessage(ready: boolean): { splash: boolean } {
  const [decided, setDecided] = useState(false)
  const [released, setReleased] = useState(false)

  useEffect(() => {
    const ask = async () => (await window.ombrixDesktop?.checkStartupMessage?.()) ?? null
    return holdStartupDecision(ask, () => setDecided(true))
  }, [])

  // Once over, the splash never comes back.
  useEffect(() => {
    if (ready && decided) setReleased(true)
  }, [ready, decided])

  return { splash: !released }
}
