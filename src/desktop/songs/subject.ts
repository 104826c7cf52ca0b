import { join } from 'node:path'
import { AUDIO_TYPES, VIDEO_EXTENSIONS } from '#shared/media/formats'
import type { DesktopContext } from '../context'
import { audioError } from '../jobs/errors'
import { AudioPreparationQueue } from '../jobs/preparation-queue'
import { queueMediaImport } from '../media/import/import-paths'
import { inSession } from '../media/import/operations'
import { createAudioImportReporter } from '../media/import/progress'
import { extractVideoAudio } from '../media/import/video-sound'
import type { Subject } from '../subject'
import { selectedSongFiles } from './share-files'
import { SongTransfer } from './song-transfer'

/** Songs that phones bring into the show, and take away from it. Reads nothing until somebody asks. */
export function songsSubject(context: DesktopContext): Subject {
  const { media, folders, preferences, emit } = context
  const { tools, store, sessions } = media
  const mayShare = () => preferences.getUiPreferences().songShareMenuEnabled

  /** Apart from the music that the operator imports: it would wait for a long video. */
  const videos = new AudioPreparationQueue()
  const transfer = new SongTransfer({
    root: join(folders.project, 'song-inbox'),
    pageFolder: join(folders.build, 'phone', 'songs'),
    types: new Set(Object.keys(AUDIO_TYPES)),
    videoTypes: VIDEO_EXTENSIONS,
    extractAudio: (video, options) =>
      videos.enqueue(
        () => extractVideoAudio(video, { ...options, foreign: tools.foreign, ffmpegPath: tools.ffmpegPath }),
        { signal: options.signal },
      ),
    isPlaying: media.sounding.get,
    allowed: (mode) => !(context.closing || context.restartGate.active || (mode === 'share' && !mayShare())),
    onChange: (state) => emit('ombrixSongTransfer.onChange', state),
  })
  const { inbox } = transfer
  media.pins.push(() => transfer.pinnedIds())
  media.sessionHolds.push((requestId) => inbox.release(requestId))
  preferences.effects.push(async (now, before) => {
    if (before.songShareMenuEnabled && !now.songShareMenuEnabled) await transfer.stop('share')
  })

  return {
    operations: {
      'ombrixSongTransfer.status': async () => {
        await inbox.load()
        return transfer.status()
      },
      'ombrixSongTransfer.receive': () => transfer.open('receive'),
      'ombrixSongTransfer.share': (_, cards) => {
        if (!mayShare()) throw new Error('请先在扫码收歌中勾选扫码取歌')
        return transfer.open('share', () => selectedSongFiles(store, cards))
      },
      'ombrixSongTransfer.stop': (_, mode) => {
        if (mode !== 'receive' && mode !== 'share') throw new Error('请选择有效的传歌会话')
        return transfer.stop(mode)
      },
      'ombrixSongTransfer.remove': (_, id) => inbox.remove(id),
      'ombrixSongTransfer.complete': (_, id, importRequestId) =>
        sessions.run(importRequestId, () => inbox.remove(id, importRequestId)),
      'ombrixSongTransfer.importFile': (_, id, { importRequestId }) =>
        inSession(media, importRequestId, async (signal) => {
          // Nobody would ever give the song back.
          if (importRequestId === undefined) throw audioError('导入任务标识无效')
          const report = createAudioImportReporter(
            (progress) => emit('ombrixDesktop.onAudioImportProgress', progress),
            importRequestId,
          )
          return inbox.copyForImport(id, importRequestId, (path) =>
            queueMediaImport(tools, [path], report, { signal, importRequestId }),
          )
        }),
    },
    pageEndings: [
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run: () => transfer.stop(),
        failure: '关闭传歌会话失败',
      },
    ],
    closing: { endings: [() => transfer.stop()] },
    quit: { steps: [{ run: () => transfer.stop(), failure: '关闭传歌会话失败' }] },
  }
}
