import { useEffect, useEffectEvent, useState } from 'react'
import type { DesktopBridge } from '#shared/bridge/table'
import type { Announcement } from '#shared/online/records'
import { pageBlocks } from '../keyboard/page-blocks'
import { followActivity } from './activity'
import { holdStartupDecision } from './startup-decision'

/** The page starts once: an interface that is drawn anew after a failure must not cover a running show. */
let started = false

const isOver = ({ expiresAt }: Announcement) => expiresAt !== undefined && Date.parse(expiresAt) <= Date.now()

type Desktop = Pick<
  DesktopBridge['ombrixDesktop'],
  'checkStartupMessage' | 'markStartupMessageSeen' | 'snoozeStartupMessagesThisWeek' | 'reportUsageActivity'
>

/**
 * Holds the splash until the library is restored and the announcement of this start is decided, and then shows
 * that, unless the operator is at work already.
 */
export function useStartupMessage(ready: boolean, isBusy: () => boolean, desktop?: Desktop) {
  /** Undefined until it is decided. */
  const [offered, setOffered] = useState<Announcement | null | undefined>(started ? null : undefined)
  const [released, setReleased] = useState(started)
  const message = (released && offered) || null
  const release = useEffectEvent((candidate: Announcement | null) => {
    // The splash has covered the window until now, so whatever is open was opened before.
    const { dialog, menu } = pageBlocks(document)
    if (!candidate || isBusy() || dialog || menu || isOver(candidate)) setOffered(null)
    else desktop?.markStartupMessageSeen(candidate.id).catch(() => {})
    setReleased(true)
  })

  useEffect(() => {
    if (started) return
    return holdStartupDecision(async () => (await desktop?.checkStartupMessage()) ?? null, setOffered)
  }, [desktop])

  useEffect(() => desktop && followActivity(document, desktop.reportUsageActivity), [desktop])

  useEffect(() => {
    if (released || !ready || offered === undefined) return
    started = true
    release(offered)
  }, [released, ready, offered])

  return {
    splash: !released,
    message,
    dismiss: () => setOffered(null),
    async snoozeThisWeek(): Promise<boolean> {
      const snoozed = await desktop?.snoozeStartupMessagesThisWeek(offered?.id ?? '').catch(() => false)
      if (snoozed) setOffered(null)
      return snoozed === true
    },
  }
}
