import { cueLabel } from '#shared/show/cards'
import { formatTime } from '#shared/text/time'
import { Button } from '../controls/button'
import { ATTRIBUTE, CLASS } from '../marks'
import { defaultName, t } from '../text/i18n'
import { useDerived, usePlayer, usePlayerState } from './use-player'

/** The open show's categories. */
export function Places() {
  const { ops } = usePlayer()
  const projects = usePlayerState((state) => state.projects)
  const active = usePlayerState((state) => state.activeProjectId)
  const categoryId = usePlayerState((state) => state.activeCategoryId)
  const categories = projects.find((project) => project.id === active)?.categories ?? []
  const place = (key: string, name: string, current: boolean, open: () => void) => (
    <button key={key} type="button" className="place" aria-current={current} onClick={open}>
      <span className="cut">{defaultName(name)}</span>
    </button>
  )
  return (
    <div className="panel-scroll">
      {projects.map((project) =>
        place(project.id, project.name, project.id === active, () => void ops.chooseProject(project.id)),
      )}
      <hr />
      {place('all', '全部音乐', categoryId === null, () => ops.chooseCategory(null))}
      {categories.map((category) =>
        place(category.id, category.name, category.id === categoryId, () => ops.chooseCategory(category.id)),
      )}
    </div>
  )
}

/** The cards of the open view: a click selects, a double click plays. */
export function Cards() {
  const { ops } = usePlayer()
  const cards = useDerived((derived) => derived.visible())
  const selected = usePlayerState((state) => state.selection.ids)
  const playing = usePlayerState((state) => state.playingIds)
  const status = { checking: '检查中', ready: 'READY', error: '异常' }
  return (
    <div className="panel-scroll">
      {cards.map((card) => (
        <button
          key={card.id}
          type="button"
          className={
            selected.includes(card.id) ? `place ${CLASS.row} ${CLASS.selected}` : `place ${CLASS.row}`
          }
          {...{ [ATTRIBUTE.trackId]: card.id }}
          aria-current={selected.includes(card.id)}
          onClick={(event) =>
            ops.selectTrack(card, event.shiftKey ? 'range' : event.ctrlKey ? 'toggle' : 'replace')
          }
          onDoubleClick={() => ops.handlePlayTrack(card)}
        >
          <span className="cut">{cueLabel(card)}</span>
          <span className="count">
            {playing.includes(card.id) ? t('正在播放') : card.error ? t(card.error) : t(status[card.status])}{' '}
            {formatTime(card.duration)}
          </span>
        </button>
      ))}
    </div>
  )
}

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
