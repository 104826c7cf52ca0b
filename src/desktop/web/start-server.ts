import type { DesktopContext, OpeningContext } from '../context'
import { readLastPort, rememberPort } from './last-port'
import { startLocalServer } from './local-server'

/** What is served beside the page: no page asks for it before all of it is loaded. */
type Served = Pick<DesktopContext, 'media' | 'diagnostics'>

/** Starts the server of the page and of its media, on the port of the last run when that is free. */
export async function startServer(context: OpeningContext, served: () => Served | null): Promise<void> {
  const { log, storage, folders } = context
  context.server = await startLocalServer({
    buildFolder: folders.build,
    preferredPort: await readLastPort(storage, folders.user),
    caption: context.host.info.features.titleBar ? 'page' : 'system',
    media: {
      resolve: (mediaId) => served()?.media.served(mediaId) ?? null,
      loopSamples: async (mediaId) => served()?.media.loopSounds.samples(mediaId) ?? null,
      failed: (failure) => served()?.diagnostics.record('media.read-failed', failure, true),
    },
    log,
  })
}

/** For the next start: on another port, the browser would not know the chosen outputs again. */
export async function keepPort({ server, storage, folders }: OpeningContext): Promise<void> {
  if (!server || (await readLastPort(storage, folders.user)) === server.port) return
  await rememberPort(storage, folders.user, server.port)
}
