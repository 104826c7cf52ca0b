import type { Observable } from '#shared/observable'
import type { Project, ShowView } from '#shared/show/records'
import { unlessSame } from '#shared/values'
import { PLAYBACK_LIMIT_MESSAGE } from '../../audio/capacity'
import type { PlayerCore } from '../core/core'
import { abandonDeck } from '../decks/deck-start'
import { createFollowerDecks, type FollowerDecks } from './decks'
import { createLeftOver, type LeftOver } from './left-over'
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
  readonly endUnheard: LeftOver['endUnheard']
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
  const leftOver = createLeftOver(core)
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
      started: ({ id }) => leftOver.stop(leftOver.replacedBy([id])),
    }),

    become(next) {
      const [wasOn, wasLed] = [on.get(), led.get()]
      const isOn = next.commands === 'refused'
      store.batch(() => {
        if (isOn !== wasOn) withdrawAll()
        if (isOn && !wasOn) {
          store.set({ stopAfterPlayingIds: [] })
          ops.cancelScheduledRun()
          memory.bus.main.over = null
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

    endUnheard: leftOver.endUnheard,

    admit(starts, show) {
      const all = [...new Set([...engine.decks.keys(), ...capacity.pendingIds()])]
      const left = leftOver.replacedBy(starts)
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
        const isLeftOver = playingId !== null && leftOver.of(project.id).includes(playingId)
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
