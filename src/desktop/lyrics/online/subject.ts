import { join } from 'node:path'
import type { DesktopContext } from '../../context'
import { networkRequester } from '../../online/requester'
import { serviceAddress } from '../../online/service'
import type { Subject } from '../../subject'
import { OnlineLyricsHistory } from './history'
import { OnlineLyrics } from './online-lyrics'
import { readTags } from './tags'

export function onlineLyricsSubject(context: DesktopContext) {
  const { host, media, storage, folders } = context
  const address = serviceAddress(context)
  const allowed = () => !context.closing && !context.restartGate.active
  const history = new OnlineLyricsHistory({
    file: join(folders.project, 'online-lyrics-history-v1.json'),
    storage,
  })
  const online = new OnlineLyrics({
    address,
    requester: () => networkRequester(host.network.requester('ombrix-online-lyrics')),
    allowed,
    readTags: async (mediaId, signal) => {
      const file = media.resolve(mediaId)
      return file ? readTags(media.tools.ffmpegPath, file.path, signal) : {}
    },
  })
  const refuseWhileLeaving = () => {
    if (!allowed()) throw new Error('歌词匹配记录暂不可用')
  }

  return {
    operations: {
      'ombrixOnlineLyrics.begin': ({ page }, batch) => online.begin(page, batch),
      'ombrixOnlineLyrics.tags': ({ page }, batch, mediaId) => online.tags(page, batch, mediaId),
      'ombrixOnlineLyrics.search': ({ page }, batch, query) => online.search(page, batch, query),
      'ombrixOnlineLyrics.close': ({ page }, batch) => online.close(page, batch),
      'ombrixOnlineLyrics.history': () => {
        refuseWhileLeaving()
        return address ? history.read() : null
      },
      'ombrixOnlineLyrics.remember': (_, keys) => {
        refuseWhileLeaving()
        return history.add(keys)
      },
    },
    pageEndings: [{ on: ['closed', 'documentStart', 'pageGone'], run: (page) => online.close(page) }],
    closing: { endings: [async () => online.close()], queues: [history.writes] },
    quit: { steps: [{ run: () => online.close() }] },
  } satisfies Subject
}
