import { originalOf } from '#shared/sync/scope'
import { isBusy } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'

/** Music that sounds here and that the followed show lacks: of its earlier versions, and of the show before it. */
export interface LeftOver {
  /** The cards that play it. */
  of(followedId: string | undefined): string[]
  /** Those that have to make room for these cards: all for one that is heard alone, else the same music. */
  replacedBy(starts: readonly string[]): string[]
  stop(ids: readonly string[]): void
  /** Music of this show that began in another version of it goes on only where the host plays it, too. */
  endUnheard(projectId: string, starts: readonly string[]): void
}

export function createLeftOver({ library, engine, following, ops }: PlayerCore): LeftOver {
  const of = (followedId: string | undefined) =>
    [...engine.decks]
      .filter(([id, deck]) => {
        const isElsewhere = library.projectOf(id)?.id !== followedId
        return deck.outputBus === 'main' && isBusy(deck) && isElsewhere
      })
      .map(([id]) => id)

  /** The file behind what a card plays: the same in every version of a show. */
  const musicOf = (id: string) => {
    const card = library.track(id) ?? engine.decks.get(id)?.assetTrack
    return (card && originalOf(card)) || id
  }

  function stop(ids: readonly string[]): void {
    if (ids.length > 0) following.apply(() => ops.stopSelectedDecks(ids, 'rewind', 0, 'sync'))
  }

  return {
    of,
    stop,

    replacedBy(starts) {
      const music = new Set(starts.map(musicOf))
      const isSolo = starts.some((id) => library.track(id)?.solo)
      const followedId = library.projectOf(starts[0])?.id
      return of(followedId).filter((id) => isSolo || music.has(musicOf(id)))
    },

    endUnheard(projectId, starts) {
      const followed = new Set(library.project(projectId)?.tracks.map(({ id }) => musicOf(id)))
      for (const id of starts) followed.delete(musicOf(id))
      stop(of(projectId).filter((id) => followed.has(musicOf(id))))
    },
  }
}
