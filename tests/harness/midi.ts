import type { Page } from 'playwright-core'

interface PagePorts {
  plug(names: readonly string[]): void
  unplug(name: string): void
  send(name: string, messages: readonly (readonly number[])[]): void
  play(name: string, messages: readonly (readonly number[])[], everyMs: number): void
}

/** Runs in the page: ports that the test plugs, in place of those of a system without a MIDI sequencer. */
function installPorts(): void {
  // The page keeps the ports that it was once given.
  if ('testPorts' in window) return
  interface Input {
    id: string
    name: string
    state: string
    onmidimessage: ((event: { data: Uint8Array; timeStamp: number }) => void) | null
  }
  const inputs = new Map<string, Input>()
  const access = Object.assign(new EventTarget(), { inputs, outputs: new Map() })
  const changed = () => access.dispatchEvent(new Event('statechange'))
  navigator.requestMIDIAccess = async () => access as unknown as MIDIAccess
  const ports: PagePorts = {
    plug(names) {
      for (const name of names) inputs.set(name, { id: name, name, state: 'connected', onmidimessage: null })
      changed()
    },
    unplug(name) {
      inputs.get(name)!.state = 'disconnected'
      changed()
    },
    send(name, messages) {
      const input = inputs.get(name)
      for (const bytes of messages) {
        input?.onmidimessage?.({ data: Uint8Array.from(bytes), timeStamp: performance.now() })
      }
    },
    play(name, messages, everyMs) {
      const begin = performance.now()
      let sent = 0
      const next = () => {
        while (sent < messages.length && performance.now() >= begin + sent * everyMs) {
          ports.send(name, [messages[sent]!])
          sent += 1
        }
        if (sent < messages.length) setTimeout(next, begin + sent * everyMs - performance.now())
      }
      next()
    },
  }
  Object.assign(window, { testPorts: ports })
}

/** MIDI devices of a running player. Make them before MIDI control is switched on for the first time. */
export class MidiPorts {
  readonly #page: Page

  private constructor(page: Page) {
    this.#page = page
  }

  static async plugInto(page: Page, ...names: string[]): Promise<MidiPorts> {
    await page.evaluate(installPorts)
    const ports = new MidiPorts(page)
    await ports.plug(...names)
    return ports
  }

  plug(...names: string[]): Promise<void> {
    return this.#run('plug', names)
  }

  unplug(name: string): Promise<void> {
    return this.#run('unplug', name)
  }

  send(name: string, ...messages: (readonly number[])[]): Promise<void> {
    return this.#run('send', name, messages)
  }

  /** One after the other, while other things happen. */
  play(name: string, messages: readonly (readonly number[])[], everyMs: number): Promise<void> {
    return this.#run('play', name, messages, everyMs)
  }

  #run<Name extends keyof PagePorts>(name: Name, ...given: Parameters<PagePorts[Name]>): Promise<void> {
    const call = ([name, given]: readonly [Name, Parameters<PagePorts[Name]>]) => {
      const { testPorts } = window as unknown as { testPorts: PagePorts }
      const run = testPorts[name] as (...given: Parameters<PagePorts[Name]>) => void
      run(...given)
    }
    return this.#page.evaluate(call as never, [name, given] as never)
  }
}
