import { cueLabel } from '#shared/show/cards'
import { Button } from '../controls/button'
import { CLASS } from '../marks'
import { t } from '../text/i18n'
import { useDerived, usePlayer, usePlayerState } from './use-player'

/** What plays, and the buttons that start and stop it. */
export function Transport() {
  const { ops } = usePlayer()
  const { track, playing } = useDerived((derived) => derived.transport())
  const sounds = usePlayerState((state) => state.playingIds.length > 0)
  const volume = usePlayerState((state) => state.volume)
  return (
    <section className="transport">
      <strong className="cut">{track ? cueLabel(track) : t('请先单击选择一首音乐')}</strong>
      <div className={CLASS.stageCommands}>
        <Button icon="previous" onClick={() => void ops.navigateTrack(-1)}>
          {t('上一首')}
        </Button>
        <Button look="primary" icon={playing ? 'pause' : 'play'} onClick={ops.toggleCurrentPlayback}>
          {t(playing ? '暂停' : '播放')}
        </Button>
        <Button icon="stop" disabled={!sounds} onClick={ops.requestStopAll}>
          {t('停止')}
        </Button>
        <Button icon="next" onClick={() => void ops.navigateTrack(1)}>
          {t('下一首')}
        </Button>
        <input
          type="range"
          aria-label={t('音量')}
          value={volume}
          onChange={(event) => ops.changeVolume(event.target.valueAsNumber)}
        />
      </div>
    </section>
  )
}
