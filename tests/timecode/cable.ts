import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'vite'
import { MtcDecoder } from '../../src/shared/timecode/mtc'
import { root } from '../../tools/places.mjs'

export interface Sent {
  /** Seconds since the epoch. */
  readonly at: number
  readonly bytes: readonly number[]
}

/** What a MIDI cable carries, though this computer has no MIDI ports. */
export class Cable {
  readonly #file: string
  readonly program: string

  constructor(folder: string) {
    this.#file = join(folder, 'cable.txt')
    this.program = join(folder, 'mtc-to-file.js')
  }

  get environment() {
    return { OMBRIX_MTC: this.program, OMBRIX_MTC_FILE: this.#file }
  }

  async build(): Promise<void> {
    await build({
      ...{ configFile: false, logLevel: 'error', publicDir: false, root },
      ssr: { noExternal: true, external: ['koffi'], target: 'node' },
      build: {
        ssr: 'tests/timecode/mtc-to-file.ts',
        outDir: join(this.program, '..'),
        emptyOutDir: false,
        target: 'node20',
        rollupOptions: { output: { format: 'cjs', entryFileNames: 'mtc-to-file.js' } },
      },
    })
  }

  async sent(): Promise<Sent[]> {
    const lines = (await readFile(this.#file, 'utf8').catch(() => '')).split('\n').filter(Boolean)
    return lines.map((line) => {
      const [at, ...bytes] = line.split(' ').map(Number)
      return { at: at! / 1000, bytes }
    })
  }

  clear(): Promise<void> {
    return rm(this.#file, { force: true })
  }

  pull(): Promise<void> {
    return writeFile(`${this.#file}.pulled`, '')
  }

  plug(): Promise<void> {
    return rm(`${this.#file}.pulled`, { force: true })
  }
}

/** The frames that a receiver makes of it: each with its moment, and whether it runs. */
export function heardFrames(sent: readonly Sent[]) {
  const decoder = new MtcDecoder()
  return sent.flatMap(({ at, bytes }) => {
    const frame = decoder.push(bytes)
    return frame ? [{ at, position: frame.position, running: frame.running }] : []
  })
}
