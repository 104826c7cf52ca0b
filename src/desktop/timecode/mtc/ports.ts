import { createHash } from 'node:crypto'
import { Output } from '@julusian/midi/lazy'
import type { MtcOutput } from '#shared/timecode/bridge'
import { outputIdPrefix } from '#shared/timecode/output-id'

export interface OpenPort {
  send(message: readonly number[]): void
  /** A port that was pulled out takes everything without an error. */
  connected(): boolean
  close(): void
}

/** The MIDI outputs of this computer. */
export interface MidiPorts {
  list(): readonly MtcOutput[]
  /** Throws in words when there is none of that name any more. */
  open(id: string): OpenPort
}

/** On Linux a name ends in two numbers that change with each plugging. */
const plainName = (name: string, platform: string) =>
  platform === 'linux' ? name.replace(/ \d+:\d+$/, '') : name

/** Outputs have no lasting identifier of their own: the name makes it, with its number among equal ones. */
export function identifyPorts(names: readonly string[], platform: string): readonly MtcOutput[] {
  const prefix = outputIdPrefix(platform)
  const seen = new Map<string, number>()
  return names.map((given) => {
    const name = plainName(given, platform)
    const number = seen.get(name) ?? 0
    seen.set(name, number + 1)
    const hash = createHash('sha256').update(`${number}:${name}`).digest()
    const own = platform === 'darwin' ? hash.readInt32BE() || 1 : hash.toString('hex')
    return { id: `${prefix}${own}`, name }
  })
}

/** A computer without any MIDI refuses to be asked: it has no outputs then. */
function portNames(): string[] {
  try {
    return Output.getPortNames()
  } catch {
    return []
  }
}

export function systemPorts(platform: string): MidiPorts {
  const list = () => identifyPorts(portNames(), platform)
  return {
    list,
    open(id) {
      const names = portNames()
      const at = identifyPorts(names, platform).findIndex((port) => port.id === id)
      if (at < 0) throw new Error('所选 MIDI 输出已断开。')
      const output = new Output()
      output.openPort(at)
      return {
        send: (message) => output.sendMessage([...message]),
        connected: () => portNames().includes(names[at]!),
        close: () => output.destroy(),
      }
    },
  }
}
