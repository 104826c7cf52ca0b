import { mtcFullFrameAt, mtcQuarterFramesAt } from '#shared/timecode/mtc'
import { exactTimecodeRate } from '#shared/timecode/rates'
import type { OutputRoad, RoadOptions } from './road'

/** The web view sends by itself what it was given with a time; so much is given ahead. */
const AHEAD_MS = 40
const PIECES = 8

type ClearableOutput = MIDIOutput & { clear(): void }
const canClear = (port: MIDIOutput): port is ClearableOutput => 'clear' in port

/** MIDI timecode by the web view's own ports, where no program stands beside the player. */
export async function openMidiPortRoad(options: RoadOptions): Promise<OutputRoad> {
  const { player, control, config, scope, fail } = options
  const { fps, outputMidiId } = config
  const access = await control.connect()
  const port = access.outputs.get(outputMidiId)
  if (port?.state !== 'connected') throw new Error('所选 MIDI 输出已断开。')
  // After a jump, what was given ahead must not be sent.
  if (!canClear(port)) throw new Error('此 MIDI 运行环境不支持安全清除待发队列。')
  await port.open()
  scope.add(() => {
    port.clear()
    void port.close()
  })
  const changed = () => {
    if (port.state !== 'connected') fail('MTC 输出设备已断开，时间码输出已关闭。')
  }
  access.addEventListener('statechange', changed)
  scope.add(() => access.removeEventListener('statechange', changed))

  const interval = 1000 / (exactTimecodeRate(fps) * 4)
  let due = 0
  let piece = 0
  let messages: readonly number[][] = []

  return {
    step({ policy, running, locate, position, outputLatencySeconds: latency }) {
      const now = player.env.now()
      const timecode = policy.offset + position
      if (locate || (running && due < now - interval)) {
        port.clear()
        if (policy.enabled) port.send(mtcFullFrameAt(timecode, fps))
        due = now + interval + latency * 1000
        piece = 0
      }
      if (!running) {
        due = now + interval
        piece = 0
      }
      while (running && due < now + AHEAD_MS) {
        if (piece === 0) {
          const named = timecode - latency + (due - now - interval) / 1000
          messages = mtcQuarterFramesAt(Math.max(policy.offset, named), fps)
        }
        port.send(messages[piece]!, Math.max(now, due))
        piece = (piece + 1) % PIECES
        due += interval
      }
    },
  }
}
