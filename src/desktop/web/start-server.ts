import type { DesktopContext, OpeningContext } from '../context'
import { readLastPort, rememberPort } from './last-port'
import { startLocalServer } from './local-server'

/** What is served beside the page: no page asks for it before all of it is loaded. */
type Served = Pick<DesktopContext, 'media' | 'diagnostics'>

/** Starts the server of the page and of its media, on the port of the last run when that is free; answers that port. */
export async function startServer(
  context: OpeningContext,
  served: () => Served | null,
): Promise<number | undefined> {
  const { log, storage, folders } = context
  const preferredPort = await readLastPort(storage, folders.user)
  context.server = await startLocalServer({
    buildFolder: folders.build,
    preferredPort,
    caption: context.host.info.features.titleBar ? 'page' : 'system',
    media: {
      resolve: (mediaId) => served()?.media.served(mediaId) ?? null,
      loopSamples: async (mediaId) => served()?.media.loopSounds.samples(mediaId) ?? null,
      failed: (failure) => served()?.diagnostics.record('media.read-failed', failure, true),
    },
    log,
  })
  return preferredPort
}

/** For the next start: on another port, the browser would not know the chosen outputs again. */
export async function keepPort(
  { server, storage, folders }: OpeningContext,
  lastPort: number | undefined,
): Promise<void> {
  if (server && server.port !== lastPort) await rememberPort(storage, folders.user, server.port)
}
