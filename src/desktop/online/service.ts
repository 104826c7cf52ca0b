import type { DesktopContext } from '../context'

const THIS_COMPUTER = new Set(['localhost', '127.0.0.1', '[::1]'])

/** The bundler puts in here what the build was given. */
const builtIn = process.env.OMBRIX_BUILT_SERVICE

/**
 * Where the maker's service lives, without a slash at the end; null where there is none. An installed program
 * knows it from its build, so that nobody can lead it elsewhere; a development run is told at its start.
 */
export function serviceAddress(
  { host, environment }: Pick<DesktopContext, 'host' | 'environment'>,
  built = builtIn,
): string | null {
  const { packaged } = host.info
  const named = packaged ? built : environment.OMBRIX_SERVICE
  if (!named || !URL.canParse(named)) return null
  const { protocol, hostname, origin, pathname, username, password, search, hash } = new URL(named)
  const secure = protocol === 'https:' || (!packaged && protocol === 'http:' && THIS_COMPUTER.has(hostname))
  if (!secure || username || password || search || hash) return null
  return origin + pathname.replace(/\/+$/, '')
}

/** An installed program has them always; a development run reports nothing unless it is asked to. */
export function shouldEnableOnlineServices({
  host,
  environment,
}: Pick<DesktopContext, 'host' | 'environment'>): boolean {
  return host.info.packaged || environment.OMBRIX_ONLINE_ENABLE === '1'
}
