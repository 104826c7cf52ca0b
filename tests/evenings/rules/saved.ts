import { cueEnd } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { isLoadablePersistedState } from '#shared/show/saved/library-check'
import { preparePersistedProjects } from '#shared/show/saved/saved-form'
import type { CloseFlushResult } from '#shared/windows/bridge'
import type { Room } from '../room'
import type { Seat } from '../seat'

const CLOSES_SECONDS = 5

/** What each start finds out anew, and what music still changes while the window closes. */
const UNSTEADY = ['status', 'playbackProfile', 'seekIndexPending', 'waveform', 'hasPlayed']

function showsOf({ player }: Seat): unknown {
  const shows = preparePersistedProjects(player.store.get().projects)
  const cards = (tracks: readonly Track[]) => tracks.map((card) => ({ ...card, cueOut: cueEnd(card) }))
  return JSON.parse(JSON.stringify(shows.map((show) => ({ ...show, tracks: cards(show.tracks) }))))
}

/** Where two values differ first, with both. */
function difference(one: unknown, other: unknown, path = ''): string | null {
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) {
    return one === other ? null : `${path}: ${JSON.stringify(one)} and then ${JSON.stringify(other)}`
  }
  for (const key of new Set([...Object.keys(one), ...Object.keys(other)])) {
    if (UNSTEADY.includes(key)) continue
    const found = difference(one[key as never], other[key as never], `${path}.${key}`)
    if (found) return found
  }
  return null
}

/** The operator closes the window and opens it again: he finds the shows that he has left. */
export async function findLoss({ clock, host, reopen }: Room): Promise<string | null> {
  let closed: CloseFlushResult | null = null
  void host.desktop.close().then((answer) => {
    closed = answer
  })
  for (let waited = 0; !closed && waited < CLOSES_SECONDS; waited += 0.1) await clock.advance(0.1)
  if (!closed) return 'host: a window that never closes'
  const left = showsOf(host)
  host.end()
  const { saved } = host.desktop
  if (!isLoadablePersistedState(saved)) return 'host: a library that nobody can open'
  const again = await reopen(saved, host.settings)
  const found = showsOf(again)
  again.end()
  const lost = difference(left, found)
  return lost && `host: another show after the next start: ${lost}`
}
