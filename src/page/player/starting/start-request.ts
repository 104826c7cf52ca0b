import type { NavigationScope } from '#shared/show/order/navigation'
import type { AudioTrack, Track } from '#shared/show/records'
import type { PlaybackLease } from '../../audio/capacity'
import type { OutputBus } from '../../audio/decks/deck'
import type { PlayerCore } from '../core/core'
import type { StartPhase } from '../core/guards'
import type { StartOptions } from '../core/ops'
import type { SelectionRecord } from '../core/state'
import { openRoute, type Route } from './routes'
import { refuseUnready } from './start-check'

/** One start that holds its place among the five, from the key press to its end. */
export interface StartRequest {
  readonly id: string
  readonly bus: OutputBus
  readonly options: StartOptions
  readonly restart: boolean
  readonly marker: boolean
  /** Takes the place of everything else on its bus. */
  readonly exclusive: boolean
  /** Starts of this kind let each other's media checks finish. */
  readonly independent: boolean
  /** The show's progress stays where it is. */
  readonly preserveAnchor: boolean
  readonly scope: NavigationScope
  /** The selection when the start was asked for. */
  readonly selection: SelectionRecord
  readonly lease: PlaybackLease
  readonly route: Route
  /** Takes the bus over from earlier commands; answers the same number each time. */
  command(): number
  /** To be asked after every wait. */
  wanted(track: Track, phase?: StartPhase): boolean
}

/** Asks everything that can be known before the first wait; none: refused, and the operator was told why. */
export function requestStart(
  core: PlayerCore,
  track: AudioTrack,
  options: StartOptions,
): StartRequest | null {
  const { store, memory, guards, ops } = core
  const { id } = track
  const { restart = true, markerInsertion: marker = false, layered = false, navigationIntent } = options
  const bus = ops.desiredOutputBus(track)
  const exclusive = !marker && !layered && (track.solo || options.forceExclusive === true)
  const background = !restart && memory.playbackLists.get(id)?.backgroundStandby === true

  const route = openRoute(core, bus)
  if (!route || refuseUnready(core, track, bus, marker)) return null
  const lease = options.admission ?? ops.reservePlaybackStart([track], exclusive ? [bus] : [])
  if (!lease?.isCurrent(id)) return null

  let command: number | null = null
  return {
    id,
    bus,
    options,
    restart,
    marker,
    exclusive,
    independent: marker || layered || (bus === 'main' && !exclusive && !options.fromSequential),
    preserveAnchor: marker || navigationIntent?.preserveAnchor === true || background,
    scope: options.navigationScope ?? ops.captureNavigationScope(track),
    selection: store.get().selection,
    lease,
    route,
    command() {
      if (!marker && command === null) memory.bus[bus].commandGeneration += 1
      command ??= memory.bus[bus].commandGeneration
      return command
    },
    wanted: (latest, phase = 'waiting') =>
      lease.isCurrent(id) &&
      !guards.start(latest, phase) &&
      options.startAllowed?.() !== false &&
      ops.desiredOutputBus(latest) === bus &&
      route.standing(),
  }
}
