import type { PublishedState, RemoteState } from '#shared/remote/records'
import type { Stop } from '#shared/scope'
import type { PageEnv } from '../env'

const EVERY_MS = 400
/** While a phone moves the volume or follows lyrics. */
const CLOSELY_EVERY_MS = 100
/**
 * After each change of the library every phone fetches all of it, and commands wait behind that on a slow line. So a
 * large show goes out less often while somebody types in it.
 */
const MS_FOR_EACH_CARD = 1

/** What the desktop half doesn't hold yet. Unchanged content is the same object, so nothing is compared by its text. */
export function newsSince(delivered: RemoteState | null, state: RemoteState): PublishedState {
  if (!delivered) return state
  const { tracks, categories, projects, textCues, stageAssistant, lyrics, ...moment } = state
  const isSameShow = delivered.projectId === state.projectId
  const hasLists =
    isSameShow &&
    delivered.tracks === tracks &&
    delivered.categories === categories &&
    delivered.projects === projects
  const hasLyrics =
    delivered.playingTrackId === state.playingTrackId &&
    delivered.lyricsEnabled === state.lyricsEnabled &&
    delivered.lyrics === lyrics
  const news = {
    ...moment,
    ...(!(isSameShow && delivered.textCues === textCues) && { textCues }),
    ...(delivered.stageAssistant !== stageAssistant && { stageAssistant }),
    ...(!hasLyrics && { lyrics }),
  }
  return hasLists ? news : { ...news, tracks, categories, projects }
}

/** Keeps the desktop half informed of the player, as long as phones may ask. */
export function createPublishing(
  env: Pick<PageEnv, 'timer' | 'now'>,
  read: () => RemoteState,
  publish: (state: PublishedState) => Promise<unknown>,
) {
  let delivered: RemoteState | null = null
  let libraryAt = Number.NEGATIVE_INFINITY
  let last: Promise<void> = Promise.resolve()
  let waiting = 0
  let stopTimer: Stop | null = null
  let closely = false

  /** The state with the library as phones hold it, while that is new enough. */
  function withHeldLibrary(state: RemoteState): RemoteState {
    if (!delivered || delivered.projectId !== state.projectId) return state
    const { tracks, categories, projects, textCues } = delivered
    const isNew = env.now() - libraryAt < tracks.length * MS_FOR_EACH_CARD
    return isNew ? { ...state, tracks, categories, projects, textCues } : state
  }

  /** One after the other: each leaves out what the one before has brought. */
  function push({ whole = false, patiently = false } = {}): Promise<void> {
    waiting += 1
    const pushed = last.then(async () => {
      const state = patiently ? withHeldLibrary(read()) : read()
      const news = newsSince(whole ? null : delivered, state)
      if (news.tracks || news.textCues) libraryAt = env.now()
      // If it fails, nobody knows what arrived, and all of it is sent again.
      delivered = null
      await publish(news)
      delivered = state
    })
    last = pushed
      .catch(() => {})
      .then(() => {
        waiting -= 1
      })
    return pushed
  }

  function tick(): void {
    stopTimer = env.timer(closely ? CLOSELY_EVERY_MS : EVERY_MS, tick)
    if (waiting === 0) void push({ patiently: true }).catch(() => {})
  }

  return {
    push,
    setRunning(running: boolean): void {
      if (running === (stopTimer !== null)) return
      stopTimer?.()
      stopTimer = null
      if (running) tick()
    },
    setClosely(active: boolean): void {
      if (active === closely) return
      closely = active
      if (!stopTimer) return
      stopTimer()
      tick()
    },
  }
}
