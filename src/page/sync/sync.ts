import { type Observable, observable } from '#shared/observable'
import { Scope } from '#shared/scope'
import type { SyncStart, SyncStatus } from '#shared/sync/records'
import type { SyncScope } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import type { Player } from '../player/player'
import { syncFingerprint } from './fingerprint'
import { canBegin, type FollowState, followState, HANDS, hasHost, playsAlong } from './follow-state'
import { type Follower, followHost } from './follower/follower'
import { CHANGED_SHOW } from './follower/paired-show'
import { createPitchCopies, type PitchCopies } from './follower/pitch'
import { followStops } from './global-stop'
import { leadShow } from './host/host'
import { joinedSubjects, type SyncSubjects } from './joined'
import { OwnShow, type Readiness } from './own-show'
import type { Session } from './session'
import { SYNC_OFF } from './status'

const NO_DESKTOP = '请在专业版桌面客户端使用多机同步。'
const TAKEN_OVER = '已由本机接管；需要跟随时请重新配对。'

export type StartRequest = Pick<SyncStart, 'role' | 'host' | 'code' | 'deviceId'>

const recordLoss = () =>
  recordPlaybackDiagnostic('sync.disconnected', { source: 'follower', state: 'local-takeover' }, true)

export interface SyncState {
  readonly status: SyncStatus
  /** What the status means for this computer. */
  readonly follow: FollowState
  /** A start is under way. */
  readonly busy: boolean
  /** Source texts; empty when nothing is wrong. */
  readonly error: string
  /** What the operator should know of a session that goes on. */
  readonly warning: string
  readonly networkBusy: 'discovery' | 'check' | null
  readonly networkError: string
}

/** Plays together with other computers: as their host, or as a follower. */
export interface Sync {
  readonly state: Observable<SyncState>
  readonly pitch: PitchCopies
  start(request: StartRequest): Promise<void>
  /** What plays goes on. */
  stop(message?: string): Promise<void>
  acceptContent(): Promise<void>
  /** These answer whether it was done. */
  configure(options: { enabled?: boolean; deviceName?: string }): Promise<boolean>
  refreshDiscovery(): Promise<boolean>
  checkLan(peer?: { host?: string; deviceId?: string }): Promise<boolean>
  /** Of the open show: whether it can be shared, and how much of its music stays out. */
  ownShow(): Readiness
}

export function createSync(player: Player, subjects: SyncSubjects): Sync {
  const { desktop, store, library, following, moments, ops, scope } = player
  const bridge = desktop?.ombrixProSync
  const joined = joinedSubjects(player, subjects)
  const pitch = createPitchCopies(player)
  const ownShow = new OwnShow(player)
  const state = observable<SyncState>({
    status: SYNC_OFF,
    follow: 'alone',
    busy: false,
    error: '',
    warning: '',
    networkBusy: null,
    networkError: '',
  })
  const set = (patch: Partial<Omit<SyncState, 'follow'>>) => {
    const next = { ...state.get(), ...patch }
    const follow = next.busy ? 'beginning' : followState(next.status, next.follow)
    state.set({ ...next, follow })
    handOver()
  }
  const status = () => state.get().status
  /** Without a session. */
  const off = (): SyncStatus => {
    const { discovery, diagnostics } = status()
    return { ...SYNC_OFF, discovery, diagnostics }
  }
  scope.add(player.guards.add({ files: () => !canBegin(status().role, state.get().follow) }))

  /** The present session; another one once it was stopped or started anew. */
  let life = new Scope()
  life.dispose()
  /** None any more once the operator has gone on without his host. */
  let follower: Follower | null = null
  const globalStop = followStops(
    player,
    bridge,
    () => status().role,
    (message) => void stop(message),
  )

  /** Gives this computer into the hand that has it now. */
  function handOver(): void {
    const hand = HANDS[state.get().follow]
    const wasLed = following.led.get()
    if (hand.commands !== 'refused') follower?.wait()
    if (wasLed && !hand.hostStops) follower?.release()
    following.become(hand)
    if (wasLed === hand.hostStops) return
    for (const subject of joined) hand.hostStops ? subject.enter?.() : subject.leave?.()
  }

  function accept(next: SyncStatus): void {
    const { status: before, follow } = state.get()
    const isTaken = hasHost(followState(next, follow))
    const isStale =
      next.role === before.role && (next.project?.revision ?? 0) < (before.project?.revision ?? 0)
    if (isStale || (isTaken && !follower)) return
    const bound = [before.projectBinding?.revision, next.projectBinding?.revision]
    const isOtherShow = bound[0] && bound[1] && bound[0] !== bound[1]
    if (isOtherShow || (isTaken && !hasHost(follow))) follower?.suspend(next)
    set({ status: next, ...((next.error || next.connected) && { error: next.error }) })
    if (isTaken || !hasHost(follow)) return
    recordLoss()
    // Where nothing is wrong, the band says enough.
    if (next.error && !next.hostEnded) ops.notify(next.error, 'error')
  }

  /** Goes on without the host. Why, the band says until the operator ends the session. */
  async function leaveHost(reason: string): Promise<void> {
    if (!hasHost(state.get().follow)) return
    set({
      status: { ...status(), connected: false, authenticated: false, error: reason },
      error: reason,
    })
    follower = null
    recordLoss()
    const own = life
    const next = await bridge?.takeOver(reason).catch(() => null)
    if (next && life === own) accept(next)
  }

  /** Where nobody leads now, the first command that changes what is heard ends the following, before it acts. */
  function takeOver(): void {
    if (following.hand.get().commands === 'end') void leaveHost(TAKEN_OVER)
  }
  moments.on('command', ({ by }) => {
    if (by === 'operator' || by === 'phone') takeOver()
  })
  moments.on('mix', takeOver)

  /** A `message` says what has ended it, where the operator has not. */
  async function stop(message = ''): Promise<void> {
    if (message) ops.notify(message)
    if (message && status().role === 'follower') return leaveHost(message)
    life.dispose()
    const own = life
    set({ busy: false, warning: '', status: off(), error: message })
    follower = null
    const next = await bridge?.stop().catch(() => null)
    if (next && life === own) {
      accept(next)
      if (message) set({ error: message })
    }
  }

  function sessionOf(own: Scope): Session {
    return {
      scope: own,
      player,
      bridge: bridge!,
      joined,
      sharedShow: () => ownShow.shared,
      leaveOut: (files) => ownShow.leaveOut(files),
      status,
      onStatus: (changed) => state.subscribe(changed),
      accept: (next) => {
        if (!own.ended) accept(next)
      },
      stop: (message) => {
        if (!own.ended) void stop(message)
      },
      warn(message, isOn) {
        const { warning } = state.get()
        if (isOn && warning !== message) set({ warning: message })
        if (!isOn && warning === message) set({ warning: '' })
      },
      watchShow: (changed) => store.watch(library.activeProject, changed),
    }
  }

  async function start(request: StartRequest): Promise<void> {
    if (state.get().busy) return
    if (!bridge) return set({ error: NO_DESKTOP })
    const { role } = request
    let shared: SyncScope
    try {
      shared = ownShow.begin(role)
    } catch (error) {
      return set({ error: failureText(error) })
    }
    life.dispose()
    const own = new Scope()
    life = own
    set({ status: off(), busy: true, error: '', warning: '' })
    try {
      const fingerprint = await syncFingerprint(shared)
      if (own.ended) return
      const session = sessionOf(own)
      const first = { scope: shared, fingerprint }
      follower = role === 'follower' ? followHost(session, first, pitch) : null
      const { projectId: sourceId, name } = shared
      const { revision: globalStopRevision } = globalStop()
      const answer = await bridge.start({
        ...request,
        fingerprint,
        name: name.slice(0, 200),
        sourceId,
        globalStopRevision,
      })
      if (own.ended) return
      set({ busy: false })
      accept(answer)
      if (role === 'host') leadShow(session, first)
    } catch (error) {
      if (own.ended) return
      own.dispose()
      set({ status: off(), busy: false, error: failureText(error) || '无法开启多机同步。' })
      follower = null
    }
  }

  /** One after the other: a second one is refused while the first runs. */
  async function network(
    networkBusy: 'discovery' | 'check',
    ask: (sync: NonNullable<typeof bridge>) => Promise<SyncStatus>,
  ): Promise<boolean> {
    if (state.get().networkBusy) return false
    set({ networkBusy, networkError: '' })
    const own = life
    try {
      if (!bridge) throw new Error(NO_DESKTOP)
      const { discovery, diagnostics } = await ask(bridge)
      set({ status: { ...status(), discovery, ...(life === own && { diagnostics }) } })
      return true
    } catch (error) {
      set({ networkError: failureText(error) || '无法更新局域网连接，请重试。' })
      return false
    } finally {
      set({ networkBusy: null })
    }
  }

  /** A follower's show was changed or closed behind its back. */
  function watchOwnShow(): void {
    if (playsAlong(state.get().follow) && follower?.isPaired() === false) void stop(CHANGED_SHOW)
  }
  store.watch(({ projects }) => projects, watchOwnShow)

  if (bridge) {
    scope.add(
      bridge.onStatus((next) => {
        if (!life.ended || next.role === 'off') accept(next)
      }),
    )
    scope.add(bridge.onFrame((envelope) => follower?.receiveFrame(envelope)))
    scope.add(bridge.onStopAll((stopped) => follower?.receiveStopAll(stopped)))
    scope.add(bridge.onContent((content) => void follower?.receiveContent(content)))
    // The session of an earlier page has ended with it.
    bridge.status().then(
      (next) => {
        if (life.ended && next.role === 'off') accept(next)
      },
      () => {},
    )
  }
  scope.add(() => {
    life.dispose()
    set({ status: off() })
    bridge?.configure({ enabled: false }).catch(() => {})
  })

  return {
    state,
    pitch,
    start,
    stop,
    ownShow: () => ownShow.readiness,
    async acceptContent() {
      const own = life
      set({ error: '' })
      try {
        const next = await bridge!.acceptContent()
        if (life === own) accept(next)
      } catch (error) {
        if (life === own) set({ error: failureText(error) || '无法接收演出镜像' })
      }
    },
    async configure(options) {
      if (options.enabled === false && status().role !== 'off') await stop()
      return network('discovery', (sync) => sync.configure(options))
    },
    refreshDiscovery: () => network('discovery', (sync) => sync.refreshDiscovery()),
    checkLan: (peer) => network('check', (sync) => sync.checkLan(peer)),
  }
}
