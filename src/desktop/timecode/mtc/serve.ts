import { createInterface } from 'node:readline'
import { thrownText } from '#shared/text/failure-text'
import { type FromMtcProgram, isFresh, type MtcMessage, type MtcRequest, type MtcStart } from '../protocol'
import { MtcClock } from './clock'
import type { MidiPorts, OpenPort } from './ports'

const LOOK_MS = 1000

interface Running {
  readonly offset: number
  readonly port: OpenPort
  readonly clock: MtcClock
  readonly looking: NodeJS.Timeout
  /** Snapshots were too old to follow: the next good one says anew where the music is. */
  lost: boolean
}

/** Answers the player on the standard streams, until its end closes them. */
export function serve(ports: MidiPorts): void {
  let running: Running | null = null
  const say = (message: FromMtcProgram) => process.stdout.write(`${JSON.stringify(message)}\n`)

  function stop(): void {
    if (!running) return
    const { clock, port, looking } = running
    running = null
    clock.stop()
    clearInterval(looking)
    port.close()
  }

  function fail(error: string): void {
    stop()
    say({ event: 'error', error })
  }

  function start({ outputId, fps, offset }: MtcStart): void {
    stop()
    const port = ports.open(outputId)
    const clock = new MtcClock({
      fps,
      now: () => performance.now(),
      timer(ms, run) {
        const timer = setTimeout(run, ms)
        return () => clearTimeout(timer)
      },
      send(message) {
        try {
          port.send(message)
        } catch (error) {
          fail(thrownText(error))
        }
      },
    })
    const look = () => {
      if (!port.connected()) fail('MTC 输出设备已断开，时间码输出已关闭。')
    }
    running = { offset, port, clock, looking: setInterval(look, LOOK_MS), lost: false }
  }

  function follow({ position, playing, locate, outputLatencySeconds, sentAtUnixMs }: MtcMessage): void {
    if (!running) return
    const now = Date.now()
    if (!isFresh(sentAtUnixMs, now)) {
      running.lost = true
      return
    }
    const age = playing ? Math.max(0, now - sentAtUnixMs) / 1000 : 0
    const isLost = running.lost
    running.lost = false
    running.clock.follow({
      position: running.offset + position + age,
      playing,
      locate: locate || isLost,
      latencySeconds: outputLatencySeconds,
    })
  }

  function answer(request: MtcRequest & { readonly id: number }): FromMtcProgram {
    const { id } = request
    try {
      if (request.command === 'list') return { id, ok: true, outputs: ports.list() }
      if (request.command === 'start') start(request)
      else stop()
      return { id, ok: true }
    } catch (error) {
      return { id, ok: false, error: thrownText(error) }
    }
  }

  const lines = createInterface({ input: process.stdin })
  lines.on('line', (line) => {
    if (!line.trim()) return
    const message = JSON.parse(line) as MtcMessage | (MtcRequest & { readonly id: number })
    if (message.command === 'transport') follow(message)
    else say(answer(message))
  })
  lines.on('close', () => {
    stop()
    process.exit()
  })
}
