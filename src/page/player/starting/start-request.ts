import type { NavigationScope } from '#shared/show/order/navigation'
import type { AudioTrack, ShowView, Track } from '#shared/show/records'
import type { PlaybackLease } from '../../audio/capacity'
import type { OutputBus } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { StartPhase } from '../core/guards'
import type { Caller } from '../core/moments'
import type { StartOptions } from '../core/ops'
import type { PlaybackRole, SelectionRecord, StandbySource } from '../core/state'
import { openRoute, type Route } from './routes'
import { refuseUnready } from './start-check'

const NOT_ON_MONITOR = '此曲目已分配监听通道，请取消监听标记后用于定时或时间码播放。'

type Kind = NonNullable<StartOptions['kind']>

interface KindRules {
  /** When it takes the place of everything else on its bus. */
  readonly replaces: 'always' | 'solo card' | 'never'
  /** Begins where the playhead was put by hand, and is withdrawn when another show is opened. */
  readonly plain: boolean
  /** Its end goes on with its sequence. */
  readonly goesOn: boolean
}

const RULES: Readonly<Record<Kind, KindRules>> = {
  cue: { replaces: 'solo card', plain: true, goesOn: true },
  layer: { replaces: 'never', plain: true, goesOn: false },
  resume: { replaces: 'never', plain: true, goesOn: true },
  navigation: { replaces: 'always', plain: true, goesOn: true },
  marker: { replaces: 'never', plain: false, goesOn: false },
  standby: { replaces: 'solo card', plain: true, goesOn: true },
  sequence: { replaces: 'solo card', plain: false, goesOn: true },
  automatic: { replaces: 'always', plain: false, goesOn: false },
}

/** One start that holds its place among the five, from the key press to its end. */
export interface StartRequest extends Pick<KindRules, 'plain' | 'goesOn'> {
  readonly id: string
  readonly bus: OutputBus
  readonly kind: Kind
  readonly by: Caller
  /** From the beginning; otherwise the card goes on where it stands. */
  readonly restart: boolean
  /** Takes the place of everything else on its bus. */
  readonly exclusive: boolean
  /** Starts of this kind let each other's media checks finish. */
  readonly independent: boolean
  readonly role: PlaybackRole
  readonly scope: NavigationScope
  /** Pins the sequence; null is the view of all music. */
  readonly view: ShowView | undefined
  readonly standbySource: StandbySource | undefined
  /** Of the "next" or "previous" that asks for this start. */
  readonly navigation: number | undefined
  /** The selection when the start was asked for. */
  readonly selection: SelectionRecord
  /** Asked when the card sounds: may the transport turn to it? Without it, it does when the card is selected. */
  readonly mayFocus: (() => boolean) | undefined
  /** Where it begins, for a start that says so itself. */
  readonly position: (() => number) | undefined
  readonly lease: PlaybackLease
  readonly route: Route
  /** Takes the bus over from earlier commands; answers the same number each time. */
  command(): number
  /** To be asked after every wait. */
  wanted(track: Track, phase?: StartPhase): boolean
}

/** Who starts a card: the guards want to know it before there is a request. */
export function callerOf(options: StartOptions): Caller {
  if (options.kind === 'marker') return 'marker'
  if (options.kind === 'standby' || options.kind === 'sequence') return 'sequence'
  return options.by ?? 'operator'
}

function scopeOf({ library, ops }: PlayerCore, track: AudioTrack, options: StartOptions): NavigationScope {
  if (options.kind === 'sequence') return options.list.navigationScope
  const owner = library.projectOf(track.id)
  if (options.kind === 'automatic' && owner) {
    return { projectId: owner.id, categoryId: track.categoryId || null }
  }
  return ('scope' in options && options.scope) || ops.captureNavigationScope(track)
}

/** Nothing is selected: "next" goes by the show's place alone. */
const NO_SELECTION: SelectionRecord = { primaryId: null, ids: [] }

/** A key lays it over the song at which the show stands, or over what plays after that, and it isn't the next one. */
function isJingle({ memory, engine, ops }: PlayerCore, id: string, bus: OutputBus): boolean {
  const place = memory.bus[bus].anchor?.trackId
  if (!place || place === id) return false
  const plays = [...engine.decks.values()].some(
    (deck) => deck.outputBus === bus && sounds(deck) && !deck.stopRequest,
  )
  if (!plays && !ops.readPlaybackSession(place)) return false
  return ops.navigationDecision(1, bus, NO_SELECTION).track?.id !== id
}

function roleOf(
  core: PlayerCore,
  { id }: Track,
  options: StartOptions,
  { bus, exclusive }: Pick<StartRequest, 'bus' | 'exclusive'>,
): PlaybackRole {
  if (options.kind === 'marker' || options.kind === 'standby') return options.kind
  if (options.kind === 'sequence') return options.list.role
  const goesOn = options.kind === 'resume' || ('restart' in options && options.restart === false)
  const before = goesOn && core.memory.pausedPlayback.has(id) && core.memory.playbackLists.get(id)
  if (before) return before.role
  return 'key' in options && !exclusive && isJingle(core, id, bus) ? 'jingle' : 'song'
}

/** Asks everything that can be known before the first wait; none: refused, and the operator was told why. */
export function requestStart(
  core: PlayerCore,
  track: AudioTrack,
  options: StartOptions,
): StartRequest | null {
  const { store, memory, guards, ops } = core
  const { id } = track
  const { kind = 'cue' } = options
  const { replaces, plain, goesOn } = RULES[kind]
  const by = callerOf(options)
  const bus = ops.desiredOutputBus(track)
  if (kind === 'automatic' && bus === 'monitor') {
    ops.notify(NOT_ON_MONITOR)
    return null
  }
  const restart = kind !== 'resume' && !('restart' in options && options.restart === false)
  const exclusive = replaces === 'always' || (replaces === 'solo card' && track.solo)
  const list = options.kind === 'sequence' ? options.list : undefined

  const route = openRoute(core, bus)
  if (!route || refuseUnready(core, track, bus, kind === 'marker')) return null
  const lease = options.admission ?? ops.reservePlaybackStart([track], exclusive ? [bus] : [])
  if (!lease?.isCurrent(id)) return null

  let command: number | null = null
  return {
    id,
    bus,
    kind,
    by,
    restart,
    plain,
    goesOn,
    exclusive,
    independent: replaces === 'never' || (bus === 'main' && !exclusive && kind !== 'sequence'),
    role: roleOf(core, track, options, { bus, exclusive }),
    scope: scopeOf(core, track, options),
    view: list?.sequenceCategoryId,
    standbySource: options.kind === 'standby' ? options.source : list?.standbySource,
    navigation: options.kind === 'navigation' ? options.generation : undefined,
    selection: store.get().selection,
    lease,
    route,
    command() {
      if (kind !== 'marker' && command === null) memory.bus[bus].commandGeneration += 1
      command ??= memory.bus[bus].commandGeneration
      return command
    },
    wanted: (latest, phase = 'waiting') =>
      lease.isCurrent(id) &&
      !guards.start(latest, phase, by) &&
      options.startAllowed?.() !== false &&
      ops.desiredOutputBus(latest) === bus &&
      route.standing(),
    position: options.kind === 'automatic' ? options.position : undefined,
    mayFocus: 'mayFocus' in options ? options.mayFocus : undefined,
  }
}
