import { allGridTracks } from '#shared/show/cells/all-music-cells'
import { type CueSearchHit, categoryItems, searchAllCues } from '#shared/show/order/order'
import { isAudioTrack, type Project, type Track } from '#shared/show/records'
import { unlessSame } from '#shared/values'
import type { Deck, OutputBus } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import type { PlayerBase } from './core'
import { tracksById } from './library-index'
import { memo } from './memo'

/** The card in the transport bar, and how it stands there. */
export interface TransportView {
  readonly track: Track | null
  /** The selected card of a silent window: a click on its waveform sets where it will start. */
  readonly stoppedPreview: boolean
  readonly playing: boolean
  readonly bus: OutputBus
  /** The card whose own position is shown. Null means the primary card's, which stays while it is paused. */
  readonly positionOf: string | null
  /** The card lies in a standby room. */
  readonly standby: boolean
  readonly deck: Deck | null
}

export interface Selection {
  readonly primaryId: string | null
  readonly ids: readonly string[]
  readonly selected: Track | null
  /** In the order of the library, not of the selection. */
  readonly tracks: readonly Track[]
}

/** What views and commands read out of the state. Answers stay the same objects while their inputs do. */
export interface PlayerDerived {
  activeProject(): Project | undefined
  readSelection(): Selection
  /** The library's list: the open category or the search, in the show's order. */
  visible(): readonly Track[]
  searchHits(): readonly CueSearchHit[]
  transport(): TransportView
  /** The music that the hall hears and will go on hearing: the primary card, or else the one that began last. */
  hall(): Track | null
  /** Cards with a media error, in all shows. */
  errorCount(): number
}

export function createDerived(core: PlayerBase): PlayerDerived {
  const { store, library, engine, ops } = core
  const state = store.get

  let selectedBefore: readonly Track[] = []
  const selectedTracks = memo(
    () => [state().selection.ids, state().projects],
    (ids, projects) => {
      const wanted = new Set(ids)
      const tracks = projects.flatMap((project) => {
        const here = tracksById(project.tracks)
        return ids.some((id) => here.has(id)) ? project.tracks.filter((track) => wanted.has(track.id)) : []
      })
      // Checks and levels change other cards all the time: nothing is drawn again for that.
      selectedBefore = unlessSame(selectedBefore, tracks)
      return selectedBefore
    },
  )
  const readSelection = memo(
    () => [state().selection, selectedTracks(), library.track(state().selection.primaryId) ?? null],
    ({ primaryId, ids }, tracks, selected): Selection => ({ primaryId, ids, tracks, selected }),
  )

  const searchHits = memo(
    () => [state().search.trim() ? state().projects : null, state().search],
    (projects, search): readonly CueSearchHit[] => (projects ? searchAllCues(projects, search) : []),
  )

  const visible = memo(
    () => [library.activeProject(), state().activeCategoryId, searchHits(), state().search.trim() !== ''],
    (project, categoryId, hits, searching): readonly Track[] => {
      const manual = (project?.sortMode ?? 'manual') === 'manual'
      if (searching) {
        const found = hits.map((hit) => hit.track)
        return manual || !project ? found : categoryItems({ ...project, tracks: found }, null)
      }
      if (!project) return []
      return manual && categoryId === null
        ? allGridTracks(project.tracks)
        : categoryItems(project, categoryId)
    },
  )

  function heard(): { track: Track; fades: boolean }[] {
    return [...engine.decks]
      .filter(([, deck]) => deck.outputBus === 'main' && sounds(deck))
      .sort(([, a], [, b]) => b.order - a.order)
      .map(([id, deck]) => ({
        // A show that another computer has replaced may lack it by now.
        track: library.track(id) ?? deck.assetTrack,
        fades: deck.stopRequest !== undefined,
      }))
  }

  function hall(): Track | null {
    const stays = heard().filter(({ fades }) => !fades)
    return (stays.find(({ track }) => track.id === state().playingId) ?? stays[0])?.track ?? null
  }

  function findTransport(): Omit<TransportView, 'standby' | 'deck'> {
    const { selection, playingId, playingIds, transportMonitorId, monitorPrimaryId } = state()
    const { pendingNavigationId } = state()
    const primary = ops.readPlaybackSession(playingId)
    const session = ops.readPlaybackSession(transportMonitorId) ?? ops.readPlaybackSession(monitorPrimaryId)
    const monitor = session?.outputBus === 'monitor' ? session : null
    const decks = [...engine.decks].filter(([, deck]) => !deck.disposed)
    const active = decks.some(
      ([id, deck]) =>
        deck.stopRequest?.mode !== 'rewind' &&
        (deck.pending ? !!playingId || id !== pendingNavigationId : sounds(deck)),
    )
    const selected = library.track(selection.primaryId)
    if (selected && isAudioTrack(selected) && !primary && !monitor && !active) {
      const bus = ops.desiredOutputBus(selected)
      return { track: selected, stoppedPreview: true, playing: false, bus, positionOf: null }
    }
    const shown = (track: Track | null | undefined, bus: OutputBus, isPrimary = bus === 'main') => ({
      track: track ?? null,
      stoppedPreview: false,
      playing: !!track && playingIds.includes(track.id),
      bus,
      positionOf: isPrimary ? null : (track?.id ?? null),
    })
    if (transportMonitorId && monitor) return shown(library.track(transportMonitorId), 'monitor')
    if (library.track(playingId)) return shown(library.track(playingId), 'main')
    // Started by a marker, or left over by the card that led: it sounds, so it is told.
    const last = () => shown(hall() ?? heard()[0]?.track, 'main', false)
    if (monitor) return heard().length > 0 ? last() : shown(library.track(monitor.track.id), 'monitor')
    const pending = decks
      .filter(([, deck]) => deck.pending && deck.playRequested && !deck.stopRequest)
      .map(([id]) => id)
    const starting = [pendingNavigationId, selection.primaryId].find((id) => id && pending.includes(id))
    const track = library.track(starting ?? pending.at(-1))
    return track ? shown(track, ops.desiredOutputBus(track)) : last()
  }

  const withRoom = memo(
    () => {
      const { track, stoppedPreview, playing, bus, positionOf } = findTransport()
      const project = library.projectOf(track?.id)
      const deck = (!stoppedPreview && track && engine.decks.get(track.id)) || null
      return [track, stoppedPreview, playing, bus, positionOf, project?.categories, deck]
    },
    (track, stoppedPreview, playing, bus, positionOf, categories, deck): TransportView => ({
      track,
      stoppedPreview,
      playing,
      bus,
      positionOf,
      standby: !!categories?.some((category) => category.id === track?.categoryId && category.isStandby),
      deck,
    }),
  )

  return {
    activeProject: library.activeProject,
    readSelection,
    visible,
    searchHits,
    transport: withRoom,
    hall,
    errorCount: memo(
      () => [state().projects],
      (projects) =>
        projects.reduce(
          (sum, project) => sum + project.tracks.filter((track) => track.status === 'error').length,
          0,
        ),
    ),
  }
}
