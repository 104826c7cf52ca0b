import { execFile } from 'node:child_process'
import { accessSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import os from 'node:os'
import { basename, delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { temporaryFolder } from '../../testing/folder'

const run = promisify(execFile)

// The player's FFmpeg lets everything else go first; here it would wait for all the other tests.
const { setPriority } = os
os.setPriority = function onlyRaise(id: number, priority: number = id): void {
  if (priority < 0) setPriority(id, priority)
}
syncBuiltinESMExports()

/** The FFmpeg of this machine, as an absolute path. */
export const ffmpegPath = findOnPath('ffmpeg')

function findOnPath(name: string): string {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const candidate = join(folder, process.platform === 'win32' ? `${name}.exe` : name)
    try {
      accessSync(candidate)
      return candidate
    } catch {
      // The next folder may have it.
    }
  }
  throw new Error(`${name} is not installed`)
}

export interface Tone {
  seconds?: number
  frequency?: number
  /** Arguments for the output, such as its codec. */
  output?: string
  /** Further inputs and their mapping, before `output`. */
  with?: string
}

/** Makes a sound file; its format follows from the name. */
export async function makeTone(path: string, { output = '', ...tone }: Tone = {}): Promise<string> {
  const [made] = await makeTones(dirname(path), { [basename(path)]: output }, tone)
  return made as string
}

/** Makes several files of the same sound in one run, each with output arguments of its own. */
export async function makeTones(
  folder: string,
  outputs: Readonly<Record<string, string>>,
  { seconds = 1, frequency = 440, with: others = '' }: Omit<Tone, 'output'> = {},
): Promise<string[]> {
  const words = (text: string) => text.split(' ').filter(Boolean)
  const files = Object.entries(outputs).map(([name, output]) => ({ path: join(folder, name), output }))
  await run(ffmpegPath, [
    ...words('-hide_banner -loglevel error -nostdin -y -f lavfi'),
    ...['-i', `sine=frequency=${frequency}:duration=${seconds}:sample_rate=44100`],
    ...words(others),
    ...files.flatMap(({ path, output }) => [...words(output), path]),
  ])
  return files.map(({ path }) => path)
}

/** Overwrites some bytes at each of these shares of the file's length. */
export async function damage(path: string, places: readonly number[], length: number): Promise<void> {
  const bytes = await readFile(path)
  for (const place of places) {
    const from = Math.floor(bytes.length * place)
    for (let at = from; at < Math.min(bytes.length, from + length); at++) bytes[at] = (at * 167 + 13) % 256
  }
  await writeFile(path, bytes)
}

/** A shell script that stands for FFmpeg where the real one can't show what has to be seen. */
export async function fakeTool(script: string): Promise<string> {
  const path = join(await temporaryFolder(), 'ffmpeg')
  await writeFile(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return path
}
