import { useEffect, useState } from 'react'
import type { DesktopBridge } from '#shared/bridge/table'
import { holdStartupDecision } from '../shell/startup-decision'

/** The page starts once: an interface that is drawn anew after a failure must not cover a running show. */
let started = false

/** Holds the splash until the library is restored and the announcement of this start is decided. */
export function useStartupMessage(
  ready: boolean,
  desktop?: Pick<DesktopBridge['ombrixDesktop'], 'checkStartupMessage'>,
): { splash: boolean } {
  const [decided, setDecided] = useState(started)
  const [released, setReleased] = useState(started)

  useEffect(() => {
    if (started) return
    const ask = async () => (await desktop?.checkStartupMessage()) ?? null
    return holdStartupDecision(ask, () => setDecided(true))
  }, [desktop])

  useEffect(() => {
    if (!ready || !decided) return
    started = true
    setReleased(true)
  }, [ready, decided])

  return { splash: !released }
}
