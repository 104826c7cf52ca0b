import { readFile } from 'node:fs/promises'
import { ask } from './system-programs'

/** How a running process was started; empty when there is none. */
export async function commandLine(id: number): Promise<string> {
  const line =
    process.platform === 'linux'
      ? readFile(`/proc/${id}/cmdline`, 'utf8')
      : ask('ps', ['-ww', '-o', 'command=', '-p', `${id}`])
  return line.catch(() => '')
}
