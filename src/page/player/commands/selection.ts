import { navigationAudioQueue, selectionForProject } from '#shared/show/order/order'
import { sequenceSelection, sequentialInCategory, setCategorySequence } from '#shared/show/order/sequences'
import { isAudioTrack, type Project, type ShowView, type Track } from '#shared/show/records'
import { resolveTransportPlayingId } from '#shared/transport/followed-card'
import { isBusy } from '../../audio/decks/questions'
import { attempt } from '../../audio/graph'
import type { PlayerCore } from '../core/core'
import type { SelectionOps } from '../core/ops'

const PRELOAD_MS = 100
const OTHER_SHOW_LOCKED = '演出锁已开启，解锁后才能选择其他演出的搜索结果'
const ONE_SHOW_ONLY = '搜索结果按演出分别选择，避免跨演出批量修改'

/** Which cards are selected, and what follows from it for transport, decks and sequences. */
export function createSelection(core: PlayerCore): SelectionOps {
  const { env, store, memory, library, moments, engine, clock, scope, derived, ops } = core
  scope.add(() => memory.selectionPreload?.())

  /** False: the card's show may not be opened now, and the operator was told. */
  function openShowOf(track: Track): boolean {
    const project = library.projectOf(track.id)
    if (!project) return false
    if (project.id === store.get().activeProjectId) return true
    if (store.get().showLocked) {
      ops.notify(OTHER_SHOW_LOCKED)
      return false
    }
    ops.setActiveProjectId(project.id)
    ops.setActiveCategoryId(track.categoryId || null)
    return true
  }

  function beginSelecting(): void {
    ops.clearNavigationVisual()
    store.set({ copyTarget: 'tracks' })
  }

  function withinShow(ids: readonly string[], projectId: string): string[] {
    const own = selectionForProject(store.get().projects, ids, projectId)
    if (own.length < ids.length) ops.notify(ONE_SHOW_ONLY)
    return own
  }

  function range(toId: string): string[] {
    const from = memory.selectionAnchorId ?? store.get().selection.primaryId ?? toId
    const list = derived.visible().map((track) => track.id)
    const ends = [list.indexOf(from), list.indexOf(toId)].sort((a, b) => a - b)
    return ends[0]! < 0 ? [toId] : list.slice(ends[0], ends[1]! + 1)
  }

  /** The play that usually follows a click finds its deck ready; running over many cards opens none. */
  function preload(track: Track): void {
    const { id } = track
    const deck = engine.decks.get(id)
    if (deck && isBusy(deck)) return
    if (ops.isRestoredResourcePending(id)) {
      void ops.prepareRestoredTracks([id]).then(() => {
        const stillSelected = !scope.ended && store.get().selection.primaryId === id
        if (stillSelected && !ops.isRestoredResourcePending(id)) preload(track)
      })
      return
    }
    memory.selectionPreload?.()
    memory.selectionPreload = env.timer(PRELOAD_MS, () => {
      memory.selectionPreload = null
      const latest = library.track(id)
      const ready = latest && isAudioTrack(latest) && latest.src && latest.status === 'ready'
      // Without any output, the start will say so.
      if (ready) attempt(() => ops.ensureDeck(latest))
    })
  }

  /** The first cue of the evening, too. */
  store.watch(
    ({ restore }) => restore === 'done',
    () => {
      const selected = library.track(store.get().selection.primaryId)
      if (selected) preload(selected)
    },
  )

  return {
    selectTrack(track, intent = 'replace', by = 'operator') {
      const project = library.projectOf(track.id)
      if (!project) return
      const before = store.get().selection
      store.batch(() => {
        if (!openShowOf(track)) return
        beginSelecting()
        memory.selectionPreload?.()
        memory.selectionPreload = null
        const { ids } = store.get().selection
        const picked = {
          replace: () => [track.id],
          toggle: () => (ids.includes(track.id) ? ids.filter((id) => id !== track.id) : [...ids, track.id]),
          range: () => range(track.id),
        }[intent]()
        if (intent !== 'range') memory.selectionAnchorId = track.id
        const own = withinShow(picked, project.id)
        ops.setSelection(own.includes(track.id) ? track.id : (own[0] ?? null), own)
        ops.followSelectedPlayback(own, track.id)
      })
      moments.tell('selected', { by, before })
      if (store.get().selection.ids.includes(track.id)) preload(track)
    },

    openAhead: preload,

    selectManyTracks(wanted) {
      const ids = new Set(wanted)
      const found = derived.visible().filter((track) => ids.has(track.id))
      const { primaryId } = store.get().selection
      const anchor = found.find((track) => track.id === primaryId) ?? found[0]
      store.batch(() => {
        beginSelecting()
        const project = library.projectOf(anchor?.id)
        if (anchor && !openShowOf(anchor)) return
        const own = project
          ? withinShow(
              found.map((track) => track.id),
              project.id,
            )
          : []
        ops.setSelection(own.includes(primaryId ?? '') ? primaryId : (own[0] ?? null), own)
        memory.selectionAnchorId = own[0] ?? null
        ops.followSelectedPlayback(own)
      })
    },

    followSelectedPlayback(ids, focusedId) {
      const { transportMonitorId, playingId } = store.get()
      const sessions = new Map(
        [...new Set([...engine.decks.keys(), ...memory.pausedPlayback.keys()])].flatMap((id) => {
          const session = ops.readPlaybackSession(id)
          return session ? [[id, session] as const] : []
        }),
      )
      const mainSounds = [...sessions.values()].some((one) => one.sounding && one.outputBus === 'main')
      const eligible = [...sessions].filter(([, one]) => one.sounding || !mainSounds).map(([id]) => id)
      const current = transportMonitorId ?? playingId
      const next = resolveTransportPlayingId(ids, eligible, current, focusedId)
      const session = next ? sessions.get(next) : undefined
      if (!next || !session) return
      if (session.outputBus === 'monitor') {
        clock.setTrack(next, session.position)
        ops.setTransportMonitorId(next)
      } else if (next !== current) {
        ops.setTransportMonitorId(null)
        ops.turnPrimary(next, session.position)
      }
    },

    prepareSequentialStart(project, scope, selectedIds) {
      const view = scope.categoryId
      if (project.id !== scope.projectId || !sequentialInCategory(project, view)) return
      const subset = sequenceSelection(project, view, selectedIds)
      const isPrimaryView = project.sequential && (project.sequentialCategoryId ?? null) === view
      if (isPrimaryView && subset?.join() === project.sequentialTrackIds?.join()) return
      const next = setCategorySequence(project, view, true, subset)
      ops.replaceProject(project, next)
    },
  }
}

/** The first card of a sequence that the selection starts. */
export function firstOfSequence(
  { derived }: PlayerCore,
  project: Project,
  view: ShowView,
): Track | undefined {
  const { ids, primaryId } = derived.readSelection()
  const queue = navigationAudioQueue(project, view)
  const subset = sequenceSelection(project, view, ids)
  if (subset) return queue.find((track) => subset.includes(track.id))
  return queue.find((track) => track.id === primaryId) ?? queue[0]
}
