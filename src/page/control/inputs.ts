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

interface Known {
  /** The identifier of the operator's choice, or nothing. */
  readonly wanted: string
  readonly current: MidiPort | null
  /** The device that he uses: it gets its place back after it has been away. */
  readonly own: MidiPort | null
}

/** What was chosen; without a choice the operator's own device, and while that is away one that keeps its place. */
function chooseInput(inputs: readonly MidiPort[], { wanted, current, own }: Known): MidiPort | null {
  if (wanted) return inputs.find(({ id }) => id === wanted) ?? null
  const devices = inputs.filter((port) => !isThrough(port))
  const back = (port: MidiPort | null) => devices.find(({ id }) => id === port?.id)
  // In another socket, a device can have another identifier.
  const moved = devices.find(({ name }) => name === own?.name)
  return back(own) ?? moved ?? back(current) ?? devices[0] ?? inputs[0] ?? null
}

interface Options {
  midi: MidiHost
  scope: Scope
  /** The identifier of the operator's choice, or nothing. */
  wanted: Observable<string>
  /** Answers whether that makes the device the operator's own. `isChosen`: else it is another one that he has used. */
  hear(message: MidiInputMessage, isChosen: boolean): boolean
}

export function createMidiInputs({ midi, scope, wanted, hear }: Options): MidiInputs {
  const inputs = observable<readonly MidiPort[]>([])
  const chosen = observable<MidiPort | null>(null)
  let access: MIDIAccess | null = null
  let asking: Promise<MIDIAccess> | null = null
  let heard: readonly MIDIInput[] = []
  let own: MidiPort | null = null
  /** Names of all devices that were his own: one that comes back while he uses another is not dead. */
  const used = new Set<string>()

  const portOf = ({ id, name }: MIDIInput): MidiPort => {
    const port = { id, name: name || 'MIDI 输入' }
    return inputs.get().find((known) => known.id === id && known.name === port.name) ?? port
  }

  function makeOwn(port: MidiPort | null): void {
    own = port
    if (port && !isThrough(port)) used.add(port.name)
  }

  /** A handler opens the port, so no other input gets one. Its opening is reported as a change, too. */
  function listen(next: readonly MIDIInput[]): void {
    const before = heard
    heard = next
    for (const input of before) if (!next.includes(input)) input.onmidimessage = null
    for (const input of next) {
      if (before.includes(input)) continue
      input.onmidimessage = ({ data, timeStamp }) => {
        const isChosen = input.id === chosen.get()?.id
        if (data?.length && hear({ bytes: data, at: timeStamp }, isChosen) && isChosen) makeOwn(chosen.get())
      }
    }
  }

  function update(): void {
    if (!access || scope.ended) return
    const connected = [...access.inputs.values()].filter(({ state }) => state === 'connected')
    inputs.set(unlessSame(inputs.get(), connected.map(portOf)))
    const port = chooseInput(inputs.get(), { wanted: wanted.get(), current: chosen.get(), own })
    if (port && !isThrough(port) && !own) makeOwn(port)
    const isHeard = ({ id, name }: MIDIInput) => id === port?.id || (!wanted.get() && used.has(name ?? ''))
    listen(connected.filter(isHeard))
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
  scope.add(() => listen([]))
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
