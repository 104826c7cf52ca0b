import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Stands for the system's dialogs for places to save to. */
export interface Choosers {
  /** For the player's start. */
  readonly environment: Record<string, string>
  /** The next dialog, and all after it, answer this path; null dismisses them. */
  answer(path: string | null): Promise<void>
  end(): Promise<void>
}

export async function fakeChoosers(): Promise<Choosers> {
  const folder = await mkdtemp(join(tmpdir(), 'choosers-'))
  const reply = join(folder, 'reply')
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\nexec cat "${reply}"\n`, { mode: 0o755 })
  return {
    environment: { PATH: `${folder}:${process.env.PATH}` },
    // Without the file "cat" fails, as a dialog does that was left.
    answer: (path) => (path === null ? rm(reply, { force: true }) : writeFile(reply, `${path}\n`)),
    end: () => rm(folder, { recursive: true, force: true }),
  }
}
