import type { MidiHost } from '../env'

interface TestInput {
  readonly id: string
  readonly name: string
  state: 'connected' | 'disconnected'
  onmidimessage: ((message: { data: Uint8Array; timeStamp: number }) => void) | null
}

export interface TestMidi {
  readonly host: MidiHost
  /** The same name is the same device; in another socket the system takes it for a new one. */
  plug(name: string, socket?: string): void
  unplug(name: string): void
  send(name: string, ...bytes: number[]): void
  /** Stamps what is sent, in milliseconds. */
  now: () => number
}

/** The computer's MIDI inputs. As in a browser, a port that is opened counts as a change. */
export function createTestMidi(...plugged: string[]): TestMidi {
  const inputs = new Map<string, TestInput>()
  const changes = new EventTarget()
  const changed = () => changes.dispatchEvent(new Event('statechange'))

  function newInput(name: string, place: string): TestInput {
    let handler: TestInput['onmidimessage'] = null
    return {
      id: `id of ${place}`,
      name,
      state: 'connected',
      get onmidimessage() {
        return handler
      },
      set onmidimessage(next) {
        handler = next
        if (next) queueMicrotask(changed)
      },
    }
  }
  function plug(name: string, socket?: string): void {
    const place = socket ? `${name} in ${socket}` : name
    const known = inputs.get(place)
    if (known) known.state = 'connected'
    else inputs.set(place, newInput(name, place))
    changed()
  }
  for (const name of plugged) plug(name)

  const midi: TestMidi = {
    now: () => 0,
    host: async () => Object.assign(changes, { inputs, outputs: new Map() }) as unknown as MIDIAccess,
    plug,
    unplug(name) {
      inputs.get(name)!.state = 'disconnected'
      changed()
    },
    send(name, ...bytes) {
      const { state, onmidimessage } = inputs.get(name)!
      if (state === 'connected') onmidimessage?.({ data: Uint8Array.from(bytes), timeStamp: midi.now() })
    },
  }
  return midi
}
