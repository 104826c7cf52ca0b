import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Stands for the system's dialogs for places to save to. */
export interface Choosers {
  /** For the player's start. */
  readonly environment: Record<string, string>
  /** The next dialog, and all after it, answer this path; without one they stay open. */
  answer(path?: string): Promise<void>
  end(): Promise<void>
}

export async function fakeChoosers(): Promise<Choosers> {
  const folder = await mkdtemp(join(tmpdir(), 'choosers-'))
  const reply = join(folder, 'reply')
  const answer = (script: string) => writeFile(reply, script)
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\n. "${reply}"\n`, { mode: 0o755 })
  return {
    environment: { PATH: `${folder}:${process.env.PATH}` },
    answer: (path) => answer(path === undefined ? 'exec sleep 90' : `echo '${path}'`),
    end: () => rm(folder, { recursive: true, force: true }),
  }
}
