import { relays } from '#shared/bridge/table'
import type { PageLink } from '#shared/host/page-link'
import type { DropHandle } from '#shared/media/bridge'

/** A drop that nobody took by then is forgotten. */
const DROP_LIFETIME_MS = 60_000

export interface DropSource {
  addEventListener(
    type: 'drop',
    listener: (event: Pick<DragEvent, 'isTrusted' | 'dataTransfer'>) => void,
    capture: boolean,
  ): void
}

/**
 * Remembers the native paths of the last drop, out of the page's reach: the page gets handles that the
 * desktop half issues. Listening in the capture phase, it knows of a drop before the page's own handlers.
 */
export function watchDrops(
  link: PageLink,
  source: DropSource,
  now: () => number,
): () => Promise<DropHandle[]> {
  let pending: { paths: Promise<string[]>; at: number } | undefined

  source.addEventListener(
    'drop',
    ({ isTrusted, dataTransfer }) => {
      if (!isTrusted) return
      const files = Array.from(dataTransfer?.files ?? [])
      pending = files.length > 0 ? { paths: link.pathsOf(files).catch(() => []), at: now() } : undefined
    },
    true,
  )

  return async () => {
    const drop = pending
    pending = undefined
    if (!drop || now() - drop.at > DROP_LIFETIME_MS) return []
    const paths = await drop.paths
    // One item without a path, such as an image dragged out of a web page, spoils the whole drop.
    if (paths.length === 0 || paths.includes('')) return []
    return (await link.request(relays.registerDrop.channel, paths)) as DropHandle[]
  }
}
