import { type Observable, observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import { unlessSame } from '#shared/values'
import type { MidiHost } from '../env'

export interface MidiPort {
  readonly id: string
  readonly name: string
}

/** One message, with the moment at which it came in, in milliseconds since the page began. */
export interface MidiInputMessage {
  readonly bytes: Uint8Array
  readonly at: number
}

export interface MidiInputs {
  /** Asks once at most, and keeps the answer as long as the page lives. */
  connect(): Promise<MIDIAccess>
  /** The connected ones; empty until somebody has connected. */
  readonly inputs: Observable<readonly MidiPort[]>
  /** The one that is listened to, while it is connected. */
  readonly chosen: Observable<MidiPort | null>
}

/** A port of the system itself, which Linux lists first: no device belongs to it. */
const isThrough = ({ name }: MidiPort) => /^midi through/i.test(name)

/**
 * What `wanted` names; without it the device that was played last, and before that the first one, which then keeps its
 * place while others come and go.
 */
export function chooseInput(
  inputs: readonly MidiPort[],
  wanted: string,
  current: MidiPort | null,
  played = '',
): MidiPort | null {
  if (wanted) return inputs.find(({ id }) => id === wanted) ?? null
  const devices = inputs.filter((port) => !isThrough(port))
  const known = devices.find(({ id }) => id === played) ?? devices.find(({ id }) => id === current?.id)
  return known ?? devices[0] ?? inputs[0] ?? null
}

interface Options {
  midi: MidiHost
  scope: Scope
  /** The identifier of the operator's choice, or nothing. */
  wanted: Observable<string>
  hear(message: MidiInputMessage): void
}

export function createMidiInputs({ midi, scope, wanted, hear }: Options): MidiInputs {
  const inputs = observable<readonly MidiPort[]>([])
  const chosen = observable<MidiPort | null>(null)
  let access: MIDIAccess | null = null
  let asking: Promise<MIDIAccess> | null = null
  let heard: MIDIInput | null = null
  /** The device on which a hand was last. */
  let played = ''

  const portOf = ({ id, name }: MIDIInput): MidiPort => {
    const port = { id, name: name || 'MIDI 输入' }
    return inputs.get().find((known) => known.id === id && known.name === port.name) ?? port
  }

  /** Only the chosen input gets a handler, since that opens the port. Its opening is reported as a change, too. */
  function listen(next: MIDIInput | null): void {
    if (next === heard) return
    if (heard) heard.onmidimessage = null
    heard = next
    if (!next) return
    next.onmidimessage = ({ data, timeStamp }) => {
      if (!data?.length) return
      // Above are clocks and timecode, which no hand sends.
      if (data[0]! < 0xf0) played = next.id
      hear({ bytes: data, at: timeStamp })
    }
  }

  function update(): void {
    if (!access || scope.ended) return
    const connected = [...access.inputs.values()].filter(({ state }) => state === 'connected')
    inputs.set(unlessSame(inputs.get(), connected.map(portOf)))
    const port = chooseInput(inputs.get(), wanted.get(), chosen.get(), played)
    listen(connected.find(({ id }) => id === port?.id) ?? null)
    chosen.set(port)
  }

  async function ask(): Promise<MIDIAccess> {
    try {
      const given = await midi()
      if (scope.ended) return given
      access = given
      access.addEventListener('statechange', update)
      scope.add(() => given.removeEventListener('statechange', update))
      update()
      return given
    } finally {
      asking = null
    }
  }

  scope.add(wanted.subscribe(update))
  scope.add(() => listen(null))
  return {
    inputs,
    chosen,
    connect() {
      if (access) return Promise.resolve(access)
      asking ??= ask()
      return asking
    },
  }
}
