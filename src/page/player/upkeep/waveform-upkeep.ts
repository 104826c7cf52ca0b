import { WAVEFORM_OVERVIEW_VALUES } from '#shared/media/waveform-detail'
import { Scope, type Stop } from '#shared/scope'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { isBusy } from '../../audio/decks/questions'
import type { CachedWaveform } from '../../media/waveforms'
import type { PlayerCore } from '../core/core'
import type { UpkeepOps } from '../core/ops'

/** Fewer values than this look coarse on the stage. */
const ENOUGH_VALUES = 400
const FIRST_MS = 160
const NEXT_MS = 60
const BUSY_MS = 500
const GATHER_MS = 240
const GATHER_COUNT = 8

const lacksWaveform = (track: Track): track is AudioTrack & { src: string } =>
  isAudioTrack(track) &&
  !!track.src &&
  track.status === 'ready' &&
  (track.waveform?.length ?? 0) < ENOUGH_VALUES

/** Nothing sounds, nobody brings music in, and nobody is in the middle of a show. */
export function isQuiet({ store, guards, engine }: Pick<PlayerCore, 'store' | 'guards' | 'engine'>): boolean {
  return !guards.busy() && !store.get().showLocked && ![...engine.decks.values()].some(isBusy)
}

/** Fills in the waveforms of the open show: what is on screen first, and by decoding only in quiet times. */
export function createWaveformUpkeep(core: PlayerCore): Pick<UpkeepOps, 'wakeWaveformRecovery'> {
  const { store, scope } = core
  let running: { scope: Scope; wake(): void } | null = null

  const restart = () => {
    running?.scope.dispose()
    running = store.get().restore === 'running' ? null : fillShow(core, store.get().activeProjectId)
  }
  const wake = () => running?.wake()
  store.watch((state) => state.restore, restart)
  store.watch((state) => state.activeProjectId, restart)
  store.watch((state) => core.library.project(state.activeProjectId)?.tracks, wake)
  for (const field of ['selection', 'playingIds', 'showLocked'] as const) {
    store.watch((state) => state[field], wake)
  }
  store.watch(() => core.guards.busy(), wake)
  scope.add(() => running?.scope.dispose())
  return { wakeWaveformRecovery: wake }
}

function fillShow(core: PlayerCore, projectId: string) {
  const { env, store, memory, library, waveforms, ops } = core
  const scope = new Scope()
  /** Cards by what they play: another file of a card is another drawing. */
  const keyOf = (track: Track) => `${track.id}|${track.mediaId ?? ''}|${track.src}`
  const cacheTried = new Set<string>()
  const decoded = new Set<string>()
  const drawings = new Map<string, CachedWaveform & { readonly id: string }>()
  let timer: Stop | null = null
  let gathering: Stop | null = null
  let working = false
  /** The first drawing on screen doesn't wait for others. */
  let nothingSeen = true
  scope.add(() => {
    timer?.()
    gathering?.()
  })

  const openShow = (): Project | undefined =>
    !scope.ended && store.get().activeProjectId === projectId ? library.project(projectId) : undefined
  const wanted = () => {
    const { transportMonitorId, playingId, selection } = store.get()
    return [transportMonitorId, playingId, selection.primaryId]
  }
  /** Those of the open show, and what is in hand from another one: boards, phones and the inspector draw it. */
  const cardsOf = (project: Project): readonly Track[] => {
    const elsewhere = new Set(wanted().flatMap((id) => library.track(id) ?? []))
    for (const track of project.tracks) elsewhere.delete(track)
    return [...project.tracks, ...elsewhere]
  }

  function schedule(ms: number): void {
    if (scope.ended || working || timer) return
    timer = env.timer(ms, () => {
      timer = null
      working = true
      void handleNext().then((next) => {
        working = false
        if (next !== null) schedule(next)
      })
    })
  }

  /** Answers how long to wait for the next card; none when there is nothing left to do. */
  async function handleNext(): Promise<number | null> {
    const project = openShow()
    if (!project) return null
    const quiet = isQuiet(core)
    const first = wanted()
    const visible = new Set(memory.visibleTrackIds)
    const open = cardsOf(project)
      .filter(lacksWaveform)
      .filter((track) => !drawings.has(keyOf(track)))
    const candidates = open.filter(
      (track) =>
        (quiet || visible.has(track.id) || first.includes(track.id)) &&
        (!cacheTried.has(keyOf(track)) || (quiet && !decoded.has(keyOf(track)))),
    )
    const next =
      first.map((id) => candidates.find((track) => track.id === id)).find(Boolean) ??
      candidates.find((track) => visible.has(track.id)) ??
      candidates[0]
    if (!next) {
      draw()
      return !quiet && open.some((track) => !decoded.has(keyOf(track))) ? BUSY_MS : null
    }
    const drawing = await read(next, keyOf(next))
    const latest = openShow() && library.track(next.id)
    if (drawing && latest && keyOf(latest) === keyOf(next)) publish(latest, drawing)
    return NEXT_MS
  }

  async function read(track: AudioTrack & { src: string }, key: string): Promise<CachedWaveform | null> {
    if (!cacheTried.has(key)) {
      cacheTried.add(key)
      const cached = await waveforms.readCachedWaveform(track.src)
      if (cached) return cached
    }
    if (!openShow() || !isQuiet(core)) return null
    const levels = await waveforms
      .extractWaveform(track.src, WAVEFORM_OVERVIEW_VALUES, track.duration, { background: true })
      .catch(() => [])
    // A decode that the show has interrupted is tried again; any other answer is final.
    if (levels.length >= ENOUGH_VALUES || isQuiet(core)) decoded.add(key)
    return levels.length >= ENOUGH_VALUES ? { waveform: levels } : null
  }

  function publish(track: Track, drawing: CachedWaveform): void {
    drawings.set(keyOf(track), { ...drawing, id: track.id })
    const visible = memory.visibleTrackIds.includes(track.id)
    const atOnce = wanted().includes(track.id) || (visible && (nothingSeen || !isQuiet(core)))
    if (atOnce && visible) nothingSeen = false
    if (atOnce || drawings.size >= GATHER_COUNT) draw()
    else gathering ??= env.timer(GATHER_MS, draw)
  }

  function draw(): void {
    gathering?.()
    gathering = null
    if (!openShow() || drawings.size === 0) return
    const due = new Map(drawings)
    drawings.clear()
    const ids = [...due.values()].map(({ id }) => id)
    ops.patchTracks(ids, (track) => {
      const drawing = due.get(keyOf(track))
      if (!drawing || !lacksWaveform(track)) return null
      const waveformDetail = track.waveformDetail ?? drawing.waveformDetail
      return { waveform: drawing.waveform, ...(waveformDetail && { waveformDetail }) }
    })
  }

  schedule(FIRST_MS)
  return { scope, wake: () => schedule(NEXT_MS) }
}
