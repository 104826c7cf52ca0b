import {
  type NavigationPosition,
  type NavigationScope,
  resolveShowPlaybackNavigation,
} from '#shared/show/order/navigation'
import { isAudioTrack, type Track } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import { type PlayerCore, primaryOf } from '../core/core'
import type { NavigationDecision, NavigationOps } from '../core/ops'
import { stepTogether } from '../hands/step-together'

const REFUSED = {
  otherShow: '当前手机列表不是演出推进所在演出，请切换到对应演出后再操作',
  lostPlace: '原播放位置已被移动或删除，请选择一首音乐并点击播放以重新设定起点',
  atEnd: '已到最后一首音乐',
  atStart: '已到第一首音乐',
  empty: '当前列表没有可播放的音乐',
  unready: '待播放音乐尚未就绪，请完成处理后重试；不会跳过此曲目',
}

/** "Next" and "previous": each bus remembers where the show stands on it. */
export function createNavigation(core: PlayerCore): NavigationOps {
  const { store, memory, library, guards, moments, engine, derived, ops } = core

  /** The view in which a card was started: the open one when it shows the card, else the card's category. */
  function scopeOf(track: Track): NavigationScope {
    const { activeProjectId, activeCategoryId } = store.get()
    const projectId = library.projectOf(track.id)?.id ?? activeProjectId
    const own = track.categoryId || null
    const open = projectId === activeProjectId && (activeCategoryId === null || activeCategoryId === own)
    return { projectId, categoryId: open ? activeCategoryId : own }
  }

  const samePlace = (a: NavigationPosition | null, b: NavigationPosition) =>
    a?.trackId === b.trackId && a.projectId === b.projectId && a.categoryId === b.categoryId

  const isSilent = (id: string) => engine.decks.get(id)?.audio.paused !== false

  function decide(
    direction: 1 | -1,
    forced?: OutputBus,
    selection = store.get().selection,
  ): NavigationDecision {
    const { projects } = store.get()
    const selected = library.track(selection.primaryId)
    const route = forced ?? (selected ? ops.desiredOutputBus(selected) : 'main')
    const here = memory.bus[route]
    const attempt = memory.navigationAttempt
    const starting = attempt?.route === route && attempt.generation === memory.navigationGeneration
    const pending = starting ? attempt.anchor : null
    const fallback = selected ?? derived.visible().find(isAudioTrack)
    const primaryId = primaryOf(store.get(), route)
    const deck = primaryId ? engine.decks.get(primaryId) : undefined
    const primary = deck && (deck.disposed || deck.audio.ended) ? null : primaryId
    const current = primary === selection.primaryId ? primary : null
    const places = [pending?.trackId, here.anchor?.trackId, current]
    /** It sounds beside the card that the show stands at: "next" brings something else. */
    const soundsBeside = (id: string) => {
      const other = engine.decks.get(id)
      return other !== undefined && sounds(other) && !other.stopRequest && !places.includes(id)
    }
    const isOver = memory.playedSelections.has(selection)
    const decision = resolveShowPlaybackNavigation({
      projects,
      anchor: here.anchor,
      pending,
      retry: here.retry && !soundsBeside(here.retry.trackId) ? here.retry : null,
      selectedId: isOver ? null : selection.primaryId,
      initialScope: fallback ? scopeOf(fallback) : null,
      direction,
      currentTrackId: current ?? pending?.trackId ?? primary,
      selectedIsProgress: isOver,
      accepts: (track) => ops.desiredOutputBus(track) === route && !soundsBeside(track.id),
      // It may be held back for a while, such as by a copy of it that is being made.
      canPlay: (track) => ops.canPlay(track) && !guards.start(track, 'request', 'operator')?.message,
    })
    return { ...decision, route }
  }

  function refusal(decision: NavigationDecision, direction: 1 | -1): string | null {
    if (decision.reason) return REFUSED.lostPlace
    if (decision.track && decision.scope) return null
    if (decision.state !== 'end') return REFUSED.empty
    return direction === 1 ? REFUSED.atEnd : REFUSED.atStart
  }

  // Who selects the song that sounds looks at it, and doesn't ask for it once more.
  store.watch(
    ({ selection }) => selection,
    ({ primaryId }) => {
      const deck = engine.decks.get(primaryId ?? '')
      const { role = 'song' } = memory.playbackLists.get(primaryId ?? '') ?? {}
      if (deck && sounds(deck) && !deck.stopRequest && role === 'song') {
        ops.retainSelectedProgress(primaryId!, deck.outputBus)
      }
    },
  )

  return {
    captureNavigationScope: scopeOf,

    commitShowNavigation(trackId, scope, route, generation, selection = store.get().selection) {
      const here = memory.bus[route]
      const anchor = { projectId: scope.projectId, categoryId: scope.categoryId, trackId }
      const changed = here.retry !== null || !samePlace(here.anchor, anchor)
      here.anchor = anchor
      if (selection.ids.includes(trackId)) memory.playedSelections.add(selection)
      here.retry = null
      if (generation === undefined && memory.navigationAttempt?.route === route) {
        memory.navigationAttempt = null
        memory.navigationGeneration += 1
        ops.clearNavigationVisual()
      }
      if (changed) ops.transportChanged()
    },

    retainSelectedProgress(id, route) {
      const here = memory.bus[route]
      const { selection } = store.get()
      if (selection.primaryId !== id || memory.playedSelections.has(selection)) return
      const list = memory.playbackLists.get(id)
      // The show is back at the song on which something else was laid.
      if (here.anchor?.trackId !== id && list?.role === 'song') {
        here.anchor = { ...list.navigationScope, trackId: id }
      }
      memory.playedSelections.add(selection)
      ops.transportChanged()
    },

    navigationDecision: decide,

    navigateTrack: stepTogether(core, async (direction, by, decision) => {
      if (guards.commands()) return {}
      const { track, scope, route } = decision
      const elsewhere = scope && scope.projectId !== store.get().activeProjectId
      if (by === 'phone' && elsewhere) return { message: REFUSED.otherShow }
      const refused = refusal(decision, direction)
      if (refused || !track || !scope) return { message: refused ?? REFUSED.empty }

      const { id } = track
      const position = { projectId: scope.projectId, categoryId: scope.categoryId, trackId: id }
      const tryAgainNext = () => {
        memory.bus[route].retry = { ...position, direction }
        ops.transportChanged()
      }
      const guard = guards.start(track, 'request', by)
      if (guard && !guard.message) return guard
      if (guard || decision.state === 'unready') {
        tryAgainNext()
        return guard ?? { message: track.error || REFUSED.unready }
      }

      moments.tell('command', { kind: 'navigate', by, cards: [{ id, bus: route }] })
      memory.navigationGeneration += 1
      const generation = memory.navigationGeneration
      const isCurrent = () => memory.navigationGeneration === generation
      const marked = by === 'operator'
      memory.navigationVisual = marked ? generation : null
      store.batch(() => {
        store.set({ pendingNavigationId: marked ? id : null, navigationFailureReveal: null })
        ops.setSelection(id)
        memory.selectionAnchorId = id
        memory.navigationAttempt = { route, anchor: position, generation }
        ops.transportChanged()
      })
      try {
        await ops.playCue(track, { kind: 'navigation', scope, generation, by })
        // Somebody else may have asked for the very card meanwhile, and it is about to sound.
        if (!isCurrent() || !isSilent(id) || ops.isCardInUse(id)) return null
        tryAgainNext()
        return {}
      } finally {
        if (isCurrent()) {
          memory.navigationAttempt = null
          if (memory.navigationVisual === generation) {
            ops.clearNavigationVisual()
            const unheard = store.get().selection.primaryId === id && isSilent(id)
            if (unheard) store.set({ navigationFailureReveal: { id, request: generation } })
          }
          ops.transportChanged()
        }
      }
    }),
  }
}
