/*
 * Leads the monitor bus through a media stream to a sink on the chosen device. A request for a
 * device and a change in the list of devices each start asynchronous work, and both check the
 * device against a fresh list. Two counters let that work notice after each wait that it has been
 * overtaken; it then leaves the shared state alone. Failures of the current attempt meet in one
 * place, which silences the bus, forgets the device and tells the operator.
 */
import { Scope } from '#shared/scope'
import type { OutputRecord } from '../../env'
import { attempt } from '../graph'
import type { EngineHost } from '../outputs/open-context'
import { createMonitorAudioGraph, type MonitorLevels } from './graph'
import { monitorRouteError, monitorVolumeForDevice } from './route'
import { createMonitorSink, type MonitorSink } from './sink'

const PREPARATION_LIMIT_MS = 8000
const INTERRUPTED = '监听输出已中断，主输出继续播放；请检查监听设备。'

export interface MonitorOutputOptions extends MonitorLevels {
  /** Whether the computer's system volume stands in for the programme fader. */
  systemVolumeActive(): boolean
  /** The bus went silent for good; the message is for the operator. */
  onUnavailable(message: string): void
}

export interface MonitorOutput {
  readonly input: GainNode
  setFx: ReturnType<typeof createMonitorAudioGraph>['setFx']
  setDucking(active: boolean, percent: number): void
  setVolume(value: number): void
  /** True when that device plays; never fails. */
  prepare(deviceId: string): Promise<boolean>
  dispose(): void
}

const messageOf = (error: unknown, fallback: string) => (error as Error | null)?.message || fallback

/**
 * The monitor bus with its device. When in doubt it is silent: the gate closes at every device change,
 * opens only after the device has been confirmed twice, and only for the newest attempt. It never falls
 * back to another device.
 */
export function createMonitorOutput(
  host: EngineHost,
  context: AudioContext,
  options: MonitorOutputOptions,
): MonitorOutput {
  const destination = context.createMediaStreamDestination()
  const tracks = destination.stream.getTracks()
  const stopTracks = () => {
    for (const track of tracks) track.stop()
  }
  const graph = (() => {
    try {
      return createMonitorAudioGraph(host, context, destination, options)
    } catch (error) {
      // The caller gets no object to dispose when the graph fails, so the tracks must be stopped
      // here.
      stopTracks()
      throw error
    }
  })()

  let disposed = false
  /** Raised by every invalidation: names the current attempt. */
  let generation = 0
  /** Number of the latest look at the devices, or invalidation. */
  let audit = 0
  // Empty while no device is wanted, also after a failure; device changes are then ignored.
  let device = ''
  // Set only at the end of a successful opening, and cleared by every invalidation.
  let ready = false
  // Kept as asked for, because the volume applied also depends on the device and the system
  // volume, and is worked out anew when these change.
  let requestedVolume = options.volume
  let records: readonly OutputRecord[] = []
  let sink: MonitorSink | null = null
  /** Listeners, time limit and abort of the current route. */
  let route = new Scope()
  // The preparation under way, so that a second request for the same device joins it.
  let pending: { device: string; done: Promise<boolean> } | null = null
  let auditing: Promise<void> | null = null

  const sinkPlays = () => sink?.plays() === true
  const applyVolume = (immediate: boolean) =>
    graph.setVolume(
      monitorVolumeForDevice(records, device, requestedVolume, options.systemVolumeActive()),
      immediate,
    )
  const closeGate = () => {
    graph.mute()
    sink?.setOpen(false)
  }
  const openGate = () => {
    // The sink opens before the graph starts its fade from silence, so the fade isn't spent on a
    // closed sink.
    sink?.setOpen(true)
    graph.open()
  }
  // Ends the current attempt. The raised numbers make its later checks fail, and disposing its
  // scope settles its waiting promise with false. The new scope is in place before the old one is
  // disposed. The device name stays, for the caller to clear or replace.
  const invalidate = () => {
    generation += 1
    audit += 1
    ready = false
    closeGate()
    const leaving = route
    route = new Scope()
    leaving.dispose()
    sink?.close()
    sink = null
  }
  // The bus is silent and the device forgotten before the callback runs, so the callback may start
  // a new preparation.
  const fail = (message: string) => {
    if (disposed) return
    invalidate()
    device = ''
    options.onUnavailable(message)
  }

  async function checkDevices(target: string): Promise<OutputRecord[]> {
    if (!host.audio.outputs) throw new Error('当前系统无法确认监听输出设备，请检查音频设备权限。')
    const listed = await host.audio.outputs()
    const problem = monitorRouteError(listed, target)
    if (problem) throw new Error(problem)
    return listed
  }

  /** Runs the step with a list that no device change has overtaken; false when the attempt is over. */
  async function withCurrentDevices(
    target: string,
    live: () => boolean,
    apply?: (records: OutputRecord[]) => void,
  ): Promise<boolean> {
    // Each turn waits for a running audit, then notes its number. If the number is 4 and a device
    // change makes it 5 while the list is being fetched, the answer is dropped and the next turn
    // asks again. An error counts only if nothing overtook it.
    for (;;) {
      await auditing
      if (!live()) return false
      const noted = audit
      const overtaken = () => noted !== audit || auditing !== null
      try {
        const listed = await checkDevices(target)
        if (!live()) return false
        if (overtaken()) continue
        // No wait lies between the checks above and this call, so no other change can slip in.
        apply?.(listed)
        return true
      } catch (error) {
        if (!live()) return false
        if (!overtaken()) throw error
      }
    }
  }

  async function auditDevices(): Promise<void> {
    // Closed before the first wait: the bus stays silent until the new list has confirmed the
    // device.
    closeGate()
    const asked = generation
    audit += 1
    const noted = audit
    // Of two audits in quick succession only the later one may act; the earlier finds a higher
    // number and ends without effect.
    const current = () => !disposed && generation === asked && audit === noted
    try {
      const listed = await checkDevices(device)
      if (!current()) return
      records = listed
      applyVolume(true)
      // While a route is still being prepared nothing opens here; the preparation opens the gate
      // itself.
      if (ready && sinkPlays()) openGate()
    } catch (error) {
      if (current()) fail(messageOf(error, '无法确认监听设备，监听已停止。'))
    }
  }

  // For a device that already plays: the sink stays and the gate isn't closed; only the list and
  // the volume are renewed.
  async function confirmRoute(target: string): Promise<boolean> {
    const asked = generation
    const live = () => !disposed && generation === asked && ready
    try {
      return await withCurrentDevices(target, live, (listed) => {
        records = listed
        applyVolume(false)
      })
    } catch (error) {
      if (live()) fail(messageOf(error, '监听输出设备不可用。'))
      return false
    }
  }

  async function openRoute(target: string, own: MonitorSink, live: () => boolean): Promise<boolean> {
    try {
      await graph.ready
      if (!live()) return false
      if (!(await withCurrentDevices(target, live))) return false
      // Routing lies between two device checks, since the list may change while the sink switches.
      // Only the second check may open the gate.
      await own.route(target)
      if (!live()) return false
      return await withCurrentDevices(target, live, (listed) => {
        if (!own.plays()) throw new Error('监听输出未能开始，请重新选择设备。')
        records = listed
        // At once, while the gate is still closed, so the sound doesn't start at an old volume.
        applyVolume(true)
        ready = true
        openGate()
      })
    } catch (error) {
      if (live()) fail(messageOf(error, '无法打开监听输出，请检查设备。'))
      return false
    }
  }

  async function prepareRoute(target: string): Promise<boolean> {
    if (ready && device === target && sinkPlays()) return confirmRoute(target)
    invalidate()
    device = target
    const asked = generation
    // The fresh scope that the invalidation has just made; the next invalidation disposes it.
    const own = route
    let opened: MonitorSink
    try {
      opened = createMonitorSink(host, destination.stream)
    } catch (error) {
      fail(messageOf(error, '无法打开监听输出，请检查设备。'))
      return false
    }
    sink = opened
    const live = () => !disposed && generation === asked && sink === opened
    // Until it is ready, it is still on its way to the device.
    own.add(
      opened.onInterrupted(() => {
        if (ready && live()) fail(INTERRUPTED)
      }),
    )

    // Lets the caller go when the attempt is invalidated, even if a step of the opening never
    // settles.
    const aborted = new Promise<boolean>((resolve) => own.add(() => resolve(false)))
    const stopLimit = own.add(
      host.env.timer(PREPARATION_LIMIT_MS, () => {
        if (live()) fail('监听输出准备超时，请检查设备后重试。')
      }),
    )
    try {
      return await Promise.race([openRoute(target, opened, live), aborted])
    } finally {
      // A limit left running would strike a route that already plays, because that route is still
      // live.
      stopLimit()
    }
  }

  const owner = new Scope()
  owner.add(
    host.audio.onOutputsChanged(() => {
      if (disposed || !device || !sink) return
      const running = auditDevices().finally(() => {
        // An older audit that ends late must not hide the newer one, which preparations wait for.
        if (auditing === running) auditing = null
      })
      auditing = running
    }),
  )
  const streamEnded = () => {
    if (!disposed && device) fail('监听音频输出已中断，请重新启用监听。')
  }
  for (const track of tracks) {
    track.addEventListener('ended', streamEnded)
    owner.add(() => track.removeEventListener('ended', streamEnded))
  }

  return {
    input: graph.input,
    setFx: graph.setFx,
    setDucking: graph.setDucking,
    setVolume(value) {
      requestedVolume = value
      applyVolume(false)
    },
    prepare(target) {
      if (disposed) return Promise.resolve(false)
      // A request for another device isn't held back: it invalidates the older one, whose promise
      // then gives false.
      if (pending?.device === target) return pending.done
      const done = prepareRoute(target).finally(() => {
        if (pending?.done === done) pending = null
      })
      pending = { device: target, done }
      return done
    },
    dispose() {
      if (disposed) return
      // Set first, so that nothing ending below counts as a failure or reaches the operator.
      disposed = true
      invalidate()
      device = ''
      owner.dispose()
      stopTracks()
      graph.dispose()
      attempt(() => destination.disconnect())
    },
  }
}
