import { relays } from '#shared/bridge/table'
import type { PageLink } from '#shared/host/page-link'

/**
 * On Windows a recording of the computer's own sound has to give way before sound starts. Playback asks
 * at every start, so the usual answer, null, must come without a trip to the desktop half.
 */
export function guardRecording(link: PageLink) {
  let capturing = false
  let starting = false
  link.on(relays.recordingGuard.channel, (value) => {
    capturing = value === true
  })
  return {
    beforePlayback: () => (capturing || starting ? link.request(relays.beforePlayback.channel) : null),
    async duringStart<T>(start: () => Promise<T>): Promise<T> {
      starting = true
      try {
        return await start()
      } finally {
        starting = false
      }
    },
  }
}
