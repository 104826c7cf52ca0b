import type { DesktopContext } from '../context'
import { t } from '../text/localization'
import { readLastPort, rememberPort } from './last-port'
import { startLocalServer } from './local-server'

/** Starts the server of the page and of its media, on the port of the last run when that is free. */
export async function startServer(context: DesktopContext): Promise<void> {
  const { log, storage, folders, diagnostics } = context
  const preferredPort = await readLastPort(storage, folders.user)
  const server = await startLocalServer({
    buildFolder: folders.build,
    preferredPort,
    caption: context.host.info.features.titleBar ? 'page' : 'system',
    media: {
      resolve: (mediaId) => context.media.served(mediaId),
      loopSamples: (mediaId) => context.media.loopSounds.samples(mediaId),
      failed: (failure) => diagnostics.record('media.read-failed', failure, true),
    },
    log,
  })
  context.server = server
  if (server.port !== preferredPort) {
    await rememberPort(storage, folders.user, server.port).catch((error) =>
      log(t('无法保存本地服务端口，下次启动可能需要重新选择输出设备'), error),
    )
  }
}
