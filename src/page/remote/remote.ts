import { type Observable, observable } from '#shared/observable'
import type { RemoteStatus } from '#shared/remote/records'
import type { Stop } from '#shared/scope'
import { failureText } from '#shared/text/failure-text'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import { watchOvertaking } from '../player/hands/overtaking'
import type { Player } from '../player/player'
import { createRemoteActions } from './actions'
import { createPhoneDisplay, type Displayed } from './display/watching'
import { createPublishing } from './publishing'
import { createStateReader, createTransportReader, type ShownToPhones, type Transport } from './state'

const STATUS_EVERY_MS = 1500

const OFF: RemoteStatus = {
  monitorLanUrls: [],
  monitorPublicUrl: '',
  running: false,
  lanUrls: [],
  publicUrl: '',
  internetStatus: 'off',
  error: '',
  lanClientConnected: false,
}

export interface RemoteControl {
  readonly status: RemoteStatus
  /** A start or a stop is under way. */
  readonly busy: boolean
  /** Why the last one failed; a source text. */
  readonly error: string
}

export interface Remote {
  readonly state: Observable<RemoteControl>
  /** Lets phones in, adds the internet to that, or, with `renew`, gives them a new link that ends every old one. */
  start(internet: boolean, renew?: boolean): Promise<void>
  stop(): Promise<void>
  /** Lets phones of the local network in; false when they are in already, or about to be. */
  letIn(): boolean
  /** What plays at this moment, as phones see it. */
  readTransport(): Transport
}

/** Phones that steer the show: the desktop half lets them in, and this half shows them the player and obeys. */
export function createRemote(player: Player, shown: ShownToPhones & Displayed): Remote {
  const { desktop, env, scope } = player
  const bridge = desktop?.ombrixProRemote
  const state = observable<RemoteControl>({ status: OFF, busy: false, error: '' })
  const readTransport = createTransportReader(player)
  const publishing = createPublishing(env, createStateReader(player, shown, readTransport), async (news) =>
    bridge?.publishState(news),
  )
  const act = createRemoteActions(player, shown.stage)

  function take(status: RemoteStatus): void {
    const isSame = JSON.stringify(status) === JSON.stringify(state.get().status)
    if (!isSame) state.set({ ...state.get(), status })
    publishing.setRunning(status.running)
  }

  let running = 0
  async function run(work: (service: NonNullable<typeof bridge>) => Promise<RemoteStatus>): Promise<void> {
    running += 1
    state.set({ ...state.get(), busy: true, error: '' })
    try {
      if (!bridge) throw new Error('请在专业版桌面软件中使用远程控制。')
      take(await work(bridge))
    } catch (error) {
      state.set({ ...state.get(), error: failureText(error) })
    } finally {
      running -= 1
      state.set({ ...state.get(), busy: running > 0 })
    }
  }

  const start = (internet: boolean, renew = false) =>
    run(async (service) => {
      // The first phone finds everything.
      await publishing.push({ whole: true })
      return service.start({ internet, renew })
    })

  function follow(service: NonNullable<typeof bridge>): void {
    let stopTimer: Stop = () => {}
    scope.add(() => stopTimer())
    const ask = () => {
      stopTimer = env.timer(STATUS_EVERY_MS, ask)
      // While a start runs, its own answer is the newer one.
      const isQuiet = () => running === 0 && !scope.ended
      service.getStatus().then(
        (status) => isQuiet() && take(status),
        () => {},
      )
    }
    const setWatched = createPhoneDisplay(player, shown, readTransport, service.publishMonitor)
    scope.add(service.onInteraction(({ active }) => publishing.setClosely(active)))
    scope.add(service.onMonitorInterest(({ active }) => setWatched(active)))
    const readTap = watchOvertaking(player)
    scope.add(
      service.onAction(async (action, { tappedAt }) => {
        recordPlaybackDiagnostic('input.action', { source: 'remote', reason: action.type })
        await act(action, readTap(action.type, tappedAt))
        // The phone asks as soon as it has its answer. What the command did counts, though, and not this.
        await publishing.push().catch(() => {})
      }),
    )
    scope.add(() => publishing.setRunning(false))
    ask()
  }
  if (bridge) follow(bridge)

  return {
    state,
    start,
    stop: () =>
      run(async (service) => {
        const status = await service.stop()
        publishing.setClosely(false)
        return status
      }),
    letIn() {
      const { status, busy } = state.get()
      if (status.running || busy) return false
      void start(false).then(() => {
        const { error } = state.get()
        if (error) player.ops.notify(error, 'error')
      })
      return true
    },
    readTransport,
  }
}
