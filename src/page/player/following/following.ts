import type { Observable } from '#shared/observable'
import type { Project, ShowView } from '#shared/show/records'
import { originalOf } from '#shared/sync/scope'
import { unlessSame } from '#shared/values'
import { PLAYBACK_LIMIT_MESSAGE } from '../../audio/capacity'
import { isBusy } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import { abandonDeck } from '../decks/deck-start'
import { createFollowerDecks, type FollowerDecks } from './decks'
import { followerGuard } from './refusals'
import type { Hand, HostSound } from './state'
import { keepPlace, keepSound } from './takeover'

/** What the leading computer shows and how it is set, in identifiers of this one. */
export interface HostView {
  readonly projectId: string
  readonly primaryId: string | null
  readonly selectedId: string | null
  readonly selectedIds: readonly string[]
  readonly categoryId: ShowView
  readonly volume: number
  readonly sequential: boolean
  readonly sequentialCategoryId: ShowView
}

/** What the Player lends to whoever lets this computer follow another one. */
export interface Following {
  readonly hand: Observable<Hand>
  /** Another computer starts, stops and moves everything. */
  readonly on: Observable<boolean>
  /** The same, though it may be silent for a moment. */
  readonly led: Observable<boolean>
  /** Another computer decides about the shows, also while this one only gets ready to follow. */
  readonly locked: Observable<boolean>
  /** From now on somebody else has this computer in hand. What sounds goes on. */
  become(hand: Hand): void
  /** Carries out what the leading computer wants. It must not wait. */
  apply<Result>(run: () => Result): Result
  readonly decks: FollowerDecks
  /** Music of this show that began in another version of it goes on only where the host plays it, too. */
  endUnheard(projectId: string, starts: readonly string[]): void
  /** Whether these cards can sound together, while all others of the show make room. The operator is told once. */
  admit(starts: readonly string[], show: Pick<ReadonlySet<string>, 'has'>): boolean
  hearHost(sound: HostSound | null): void
  loopsOfHost(loops: ReadonlyMap<string, boolean>): void
  showAsHost(view: HostView): void
  /**
   * Puts a show into the library, in the place of the version that `find` finds there, and opens it as soon as it is
   * saved, unless `check` throws then. `make` is given that version, again when it has changed meanwhile. Fails when the
   * library can't be saved with it, and then nothing has changed.
   */
  openShow(
    find: (projects: readonly Project[]) => Project | undefined,
    make: (before: Project | undefined) => Project,
    check: () => void,
  ): Promise<Project>
}

export function createFollowing(core: PlayerCore): Following {
  const { store, memory, library, guards, moments, engine, capacity, following, ops, scope } = core
  let replaced: readonly string[] = []
  let toldLimit = false

  const { hand, on, led, locked, host, loops } = following
  scope.add(guards.add(followerGuard(following, store.get), [hand, loops]))

  /** A pass is over: what the host said of it, too. */
  const forgetLoop = (id: string) => {
    if (on.get() || !loops.get().has(id)) return
    const kept = new Map(loops.get())
    kept.delete(id)
    loops.set(kept)
  }
  moments.on('ended', ({ id }) => forgetLoop(id))
  moments.on('stopped', ({ id }) => forgetLoop(id))
  moments.on('command', ({ kind, cards }) => {
    if (kind === 'start') for (const { id } of cards) forgetLoop(id)
  })

  /** Cards that sound here and that the followed show lacks: those of its earlier versions, and of the show before it. */
  const leftOver = (followedId: string | undefined) =>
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

  /** Those that have to make room for these cards: all for one that is heard alone, else the same music. */
  function replacedBy(starts: readonly string[]): string[] {
    const music = new Set(starts.map(musicOf))
    const isSolo = starts.some((id) => library.track(id)?.solo)
    const followedId = library.projectOf(starts[0])?.id
    return leftOver(followedId).filter((id) => isSolo || music.has(musicOf(id)))
  }

  function stopLeftOver(ids: readonly string[]): void {
    if (ids.length > 0) following.apply(() => ops.stopSelectedDecks(ids, 'rewind', 0, 'sync'))
  }

  function withdrawAll(): void {
    ops.withdrawStarts()
    memory.navigationGeneration += 1
    memory.navigationAttempt = null
    memory.selectionPreload?.()
    memory.selectionPreload = null
    for (const [id, deck] of engine.decks) {
      if (!deck.pending) continue
      abandonDeck(deck)
      ops.removePlaying(id)
    }
  }

  function positionOf(id: string): number {
    return (
      engine.decks.get(id)?.position ??
      memory.pausedPlayback.get(id)?.position ??
      memory.resumePositions.get(id) ??
      0
    )
  }

  function showSequence(project: Project, { sequential, sequentialCategoryId }: HostView): void {
    const isSame =
      (project.sequential ?? false) === sequential &&
      (project.sequentialCategoryId ?? null) === sequentialCategoryId
    if (!isSame) ops.replaceProject(project, { ...project, sequential, sequentialCategoryId })
  }

  return {
    hand,
    on,
    led,
    locked,
    apply: (run) => following.apply(run),
    decks: createFollowerDecks(core, {
      replaced: () => replaced,
      started: ({ id }) => stopLeftOver(replacedBy([id])),
    }),

    become(next) {
      const [wasOn, wasLed] = [on.get(), led.get()]
      const isOn = next.commands === 'refused'
      store.batch(() => {
        if (isOn !== wasOn) withdrawAll()
        if (isOn && !wasOn) {
          store.set({ stopAfterPlayingIds: [] })
          ops.cancelScheduledRun()
          memory.bus.main.queue = []
          ops.stopMonitorOutput()
        }
        hand.set(next)
        if (wasOn && !isOn) {
          keepPlace(core)
          ops.transportChanged()
        }
        if (wasLed && !next.hostStops) {
          keepSound(core)
          host.set(null)
        }
      })
    },

    endUnheard(projectId, starts) {
      const followed = new Set(library.project(projectId)?.tracks.map(({ id }) => musicOf(id)))
      for (const id of starts) followed.delete(musicOf(id))
      stopLeftOver(leftOver(projectId).filter((id) => followed.has(musicOf(id))))
    },

    admit(starts, show) {
      const all = [...new Set([...engine.decks.keys(), ...capacity.pendingIds()])]
      const left = replacedBy(starts)
      const others = all.filter((id) => (show.has(id) || left.includes(id)) && !starts.includes(id))
      const items = starts.map((id) => ({ id, outputBus: 'main' as const }))
      const isAdmitted = capacity.canReserve(items, [], others)
      if (!isAdmitted && !toldLimit) ops.notify(PLAYBACK_LIMIT_MESSAGE)
      toldLimit = !isAdmitted
      if (isAdmitted) replaced = others
      return isAdmitted
    },

    hearHost(sound) {
      const before = host.get()
      if (JSON.stringify(sound) !== JSON.stringify(before)) host.set(sound)
    },

    loopsOfHost(next) {
      const before = loops.get()
      if ([...next].every(([id, loop]) => before.get(id)?.loop === loop)) return
      const all = new Map(before)
      for (const [id, loop] of next) all.set(id, { loop })
      loops.set(all)
    },

    showAsHost(view) {
      const project = library.project(view.projectId)
      if (!project) return
      store.batch(() => {
        // Another one was opened while the connection was being made.
        if (store.get().activeProjectId !== project.id) ops.setActiveProjectId(project.id)
        showSequence(project, view)
        const { selection, activeCategoryId, volume, playingId } = store.get()
        const ids = unlessSame(selection.ids, view.selectedIds)
        if (view.selectedId !== selection.primaryId || ids !== selection.ids) {
          ops.setSelection(view.selectedId, ids)
          const selected = library.track(view.selectedId)
          if (selected) ops.openAhead(selected)
        }
        if (view.categoryId !== activeCategoryId) ops.setActiveCategoryId(view.categoryId)
        if (view.volume !== volume) ops.changeVolume(view.volume)
        const isLeftOver = playingId !== null && leftOver(project.id).includes(playingId)
        const primaryId = view.primaryId ?? (isLeftOver ? playingId : null)
        if (primaryId === playingId) return
        ops.turnPrimary(primaryId, primaryId ? positionOf(primaryId) : 0)
      })
    },

    async openShow(find, make, check) {
      let before = find(store.get().projects)
      let next = make(before)
      const withShow = (): readonly Project[] => {
        const { projects } = store.get()
        const found = find(projects)
        if (found !== before) next = make(found)
        before = found
        return found ? projects.map((one) => (one === found ? next : one)) : [...projects, next]
      }
      const show = () =>
        store.batch(() => {
          store.set({ projects: withShow(), search: '' })
          ops.setActiveProjectId(next.id)
          ops.setActiveCategoryId(null)
          ops.setSelection(null)
        })
      await ops.saveAhead(withShow(), { activeCategoryId: null, selectedId: null }, () => {
        check()
        following.apply(show)
      })
      return next
    },
  }
}
