import type { Stop } from '#shared/scope'

/** What may be recorded about an event: never a name that the operator typed, never a path. */
export type DiagnosticFields = Record<string, string | number | boolean | null | undefined>

interface DiagnosticEvent {
  at: number
  event: string
  important: boolean
  fields: DiagnosticFields
}

interface DiagnosticsHost {
  wallClock(): number
  timer(ms: number, run: () => void): Stop
  desktop?: {
    recordPlaybackDiagnostics?(payload: { events: DiagnosticEvent[] }): Promise<unknown>
    exportPlaybackDiagnostics?(payload: { events: DiagnosticEvent[] }): Promise<{ canceled: boolean }>
  }
}

const KEPT_EVENTS = 500
const SEND_AFTER_MS = 1000

/** The page's own record of what happened: the newest events, also sent to the desktop side once a second. */
function createDiagnostics({ wallClock, timer, desktop }: DiagnosticsHost) {
  const kept: DiagnosticEvent[] = []
  let unsent: DiagnosticEvent[] = []

  function send() {
    const events = unsent
    unsent = []
    desktop?.recordPlaybackDiagnostics?.({ events }).catch(() => {})
  }

  return {
    /** Never fails towards its caller, and never waits. */
    recordPlaybackDiagnostic(event: string, fields: DiagnosticFields = {}, important = false): void {
      try {
        const entry = { at: wallClock(), event, important, fields: { ...fields } }
        kept.push(entry)
        if (kept.length > KEPT_EVENTS) kept.shift()
        if (!desktop?.recordPlaybackDiagnostics) return
        unsent.push(entry)
        if (unsent.length > KEPT_EVENTS) unsent.shift()
        if (unsent.length === 1) timer(SEND_AFTER_MS, send)
      } catch {
        // A record of what happened must not become a thing that happens.
      }
    },

    /** Rejects only when the report could not be written; a dismissed dialog answers `canceled`. */
    async exportPlaybackDiagnostics(): Promise<{ canceled: boolean }> {
      if (!desktop?.exportPlaybackDiagnostics) throw new Error('诊断记录未能导出，请稍后重试。')
      return desktop.exportPlaybackDiagnostics({ events: [...kept] })
    },
  }
}

/** Which outputs are the same can be told from a report, but not which device of whose computer it was. */
export function diagnosticDeviceId(deviceId: string): string {
  if (deviceId === '' || deviceId === 'default') return 'default'
  let hash = 0
  for (const unit of deviceId) hash = (Math.imul(hash, 31) + unit.codePointAt(0)!) >>> 0
  return `device-${hash.toString(36)}`
}

/** What tells why a sound was late or silent. */
const MEDIA_EVENTS = ['waiting', 'stalled', 'error', 'abort', 'emptied'] as const

/** Records when a media element runs dry or fails, with what its owner knows at that moment. */
export function observeMediaDiagnostics(media: HTMLMediaElement, state: () => DiagnosticFields): Stop {
  const observe = ({ type }: { type: string }) => {
    const { readyState, networkState, currentTime, error } = media
    const own = { readyState, networkState, currentTime, code: error?.code }
    recordPlaybackDiagnostic(`media.${type}`, { ...state(), ...own }, type === 'error')
  }
  for (const type of MEDIA_EVENTS) media.addEventListener(type, observe)
  return () => {
    for (const type of MEDIA_EVENTS) media.removeEventListener(type, observe)
  }
}

export const { recordPlaybackDiagnostic, exportPlaybackDiagnostics } = createDiagnostics({
  wallClock: Date.now,
  timer: (ms, run) => {
    const id = setTimeout(run, ms)
    return () => clearTimeout(id)
  },
  desktop: globalThis.window?.ombrixDesktop,
})
