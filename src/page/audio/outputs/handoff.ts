import type { SystemVolume } from '#shared/system/bridge'
import { NO_SYSTEM_VOLUME } from './system-volume'

export interface ProgramOutputHandoffOptions {
  /** What has to end before a start may sound. */
  beforePlayback?(): Promise<unknown> | undefined
  /** The committed device. */
  currentDevice(): string
  currentUsesSystemVolume(): boolean
  /** The slider, 0 to 100. */
  volume(): number
  /** Counts the operator's changes of the volume. */
  volumeRevision(): number
  /** Whether that device's volume is the system's. */
  systemTarget(deviceId: string): boolean
  readSystem(): Promise<SystemVolume>
  writeSystem(value: number): Promise<SystemVolume>
  applySystemResult(result: SystemVolume, applyVolume: boolean): void
  /** A change begins; completes when the system's volume is nobody else's any more. */
  start(): Promise<unknown>
  /** Sets the programme fader at once. */
  setGain(value: number, usesSystemVolume: boolean): void
  /** True when the programme now plays there. */
  route(deviceId: string): Promise<boolean>
  commit(deviceId: string): void
  /** A change has ended, with the output where it should be or not. */
  finish(routeKnown: boolean): void
}

export interface OutputChange {
  /** The new device was committed. */
  readonly applied: boolean
  /** False only when the change failed; a change that was overtaken is no failure. */
  readonly ok: boolean
  /** The previous device could not be restored: the programme stays muted. */
  readonly rollbackFailed: boolean
}

export interface ProgramOutputHandoff {
  /** Moves the programme to a device, muted while the route changes; never fails. */
  change(deviceId: string): Promise<OutputChange>
  /** True when playback may start, on the committed device. */
  preparePlayback(current?: () => boolean): Promise<boolean>
  activate(): void
  /** Closes the hand-off and overtakes a running change. */
  dispose(): void
}

const NOT_APPLIED: OutputChange = { applied: false, ok: true, rollbackFailed: false }

/** Thrown where a newer change, or the end of the window, has taken over. */
class Superseded extends Error {}

/** The one queue through which the programme's output changes, and which every start passes too. */
export function createProgramOutputHandoff(options: ProgramOutputHandoffOptions): ProgramOutputHandoff {
  let closed = false
  let revision = 0
  let queued = 0
  let tail: Promise<unknown> = Promise.resolve()

  /** Starts at once when nothing is queued, so that a start in an idle system waits for nothing. */
  function enqueue<T>(job: () => Promise<T>): Promise<T> {
    const done = queued === 0 ? job() : tail.then(job)
    queued += 1
    tail = done.then(
      () => void queued--,
      () => void queued--,
    )
    return done
  }

  const asResult = (call: () => Promise<SystemVolume>) =>
    Promise.resolve()
      .then(call)
      .catch(() => NO_SYSTEM_VOLUME)

  async function runChange(deviceId: string, asked: number, intent: number, started: Promise<unknown>) {
    const check = () => {
      if (closed || revision !== asked) throw new Superseded()
    }
    /** An answer of the system's volume; it counts only while the device is still the system's. */
    const askSystem = async (target: string, call: () => Promise<SystemVolume>) => {
      const result = await asResult(call)
      check()
      return { result, usable: result.supported && options.systemTarget(target) }
    }
    /** Writes the slider's value until it stands still; answers what the system said last. */
    const followSlider = async (target: string, since: number) => {
      let noted = since
      let answer = { result: NO_SYSTEM_VOLUME, usable: true }
      while (answer.usable && options.volumeRevision() !== noted) {
        noted = options.volumeRevision()
        answer = await askSystem(target, () => options.writeSystem(options.volume()))
      }
      return { ...answer, noted }
    }
    const restoreGain = (usesSystem: boolean) =>
      options.setGain(usesSystem ? 100 : options.volume(), usesSystem)

    const previous = options.currentDevice()
    let muted = false
    let routeKnown = true
    try {
      try {
        await started
        check()
        let answer = { result: NO_SYSTEM_VOLUME, usable: false }
        if (options.systemTarget(deviceId)) answer = await askSystem(deviceId, options.readSystem)

        options.setGain(0, options.currentUsesSystemVolume())
        muted = true
        routeKnown = false
        if (!(await options.route(deviceId))) throw new Error('output-route-failed')
        routeKnown = true
        check()

        let usesSystem = answer.usable && options.systemTarget(deviceId)
        if (usesSystem && options.volumeRevision() !== intent) {
          const { result, usable, noted } = await followSlider(deviceId, intent)
          usesSystem = usable
          options.applySystemResult(result, options.volumeRevision() === noted)
        } else if (options.systemTarget(deviceId)) {
          options.applySystemResult(answer.result, options.volumeRevision() === intent)
        }
        options.commit(deviceId)
        restoreGain(usesSystem)
        return { applied: true, ok: true, rollbackFailed: false }
      } catch {
        check()
        const restored = !muted || (await options.route(previous).catch(() => false))
        routeKnown = restored
        check()
        if (!restored) return { applied: false, ok: false, rollbackFailed: true }
        let usesSystem = false
        if (options.systemTarget(previous)) {
          let { result, usable } = await askSystem(previous, options.readSystem)
          let noted = intent
          if (usable && options.volumeRevision() !== intent) {
            ;({ result, usable, noted } = await followSlider(previous, intent))
          }
          usesSystem = usable
          options.applySystemResult(result, options.volumeRevision() === noted)
        }
        restoreGain(usesSystem)
        return { applied: false, ok: false, rollbackFailed: false }
      }
    } catch (error) {
      // Whoever took over also finishes. Anything else is a fault of the volume's owner: the route stands.
      if (error instanceof Superseded) return NOT_APPLIED
      return { applied: false, ok: false, rollbackFailed: !routeKnown }
    } finally {
      if (!closed && revision === asked) options.finish(routeKnown)
    }
  }

  return {
    change(deviceId) {
      if (closed) return Promise.resolve(NOT_APPLIED)
      revision += 1
      const asked = revision
      const intent = options.volumeRevision()
      const started = options.start()
      started.catch(() => {})
      return enqueue(() => runChange(deviceId, asked, intent, started))
    },
    preparePlayback(current = () => true) {
      const open = () => !closed && current()
      if (closed) return Promise.resolve(false)
      return enqueue(async () => {
        if (!open()) return false
        const before = options.beforePlayback?.()
        if (before) await before
        const routed = await options.route(options.currentDevice())
        return routed && open()
      })
    },
    activate() {
      closed = false
    },
    dispose() {
      closed = true
      revision += 1
    },
  }
}
