import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopContext } from '../context'
import type { HostInfo } from '../host/host'

/** A native program as an installed player brings it along, or as a development run keeps it in its build folder. */
export function programPath(
  { packaged, platform, arch, resourcesFolder }: HostInfo,
  buildFolder: string,
  folder: string,
  name: string,
): string {
  const file = platform === 'win32' ? `${name}.exe` : name
  if (packaged) return join(resourcesFolder, folder, file)
  return join(buildFolder, folder, `${platform}-${arch}`, file)
}

/**
 * A program that works beside the player, such as "ombrix-mtc": the one that the variable OMBRIX_MTC names, else the
 * native one where there is one, else our own for Node.
 */
export function sideProgram(
  { host, environment, folders }: Pick<DesktopContext, 'host' | 'environment' | 'folders'>,
  name: string,
): string {
  const named = environment[name.toUpperCase().replaceAll('-', '_')]
  if (named) return named
  const native = programPath(host.info, folders.build, 'native', name)
  return existsSync(native) ? native : ownProgram({ folders }, name)
}

/** Our own form of a side program. */
export const ownProgram = ({ folders }: Pick<DesktopContext, 'folders'>, name: string): string =>
  join(folders.build, 'desktop', `${name}.js`)

/** What starts the program of a path: Node for one of ours, itself for any other. */
export function commandOf(path: string, args: readonly string[]): [program: string, args: string[]] {
  return path.endsWith('.js') ? [process.execPath, [path, ...args]] : [path, [...args]]
}
