import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { formatTime } from '#shared/text/time'
import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { CLASS, MARK, marked } from '../../marks'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { type Position, useFloatingPanelDrag } from '../../windows/use-floating-panel-drag'
import { useWindowVisible } from '../../windows/window-visibility'
import { isLocked, LOCKED } from '../add-card'
import { isReady, isWorking, type Studio } from '../studio'
import { TakeForm, useDestination } from './take-form'
import { LiveTime, modeText, Tape, usePreviewState } from './tape'
import '../../windows/tool-panel.css'
import './studio.css'

/** A press anywhere else takes back the wish to discard. */
const DISCARD = 'discard-take'

export function RecordingStudio() {
  const { recording } = usePlayer()
  const studio = useObservable(recording.studio)
  return studio && <Panel studio={studio} />
}

function Panel({ studio }: { studio: Studio }) {
  useUiPreferences()
  const { recording } = usePlayer()
  const collapsed = useObservable(recording.view) === 'collapsed'
  const panel = useRef<HTMLElement>(null)
  const handle = useFloatingPanelDrag(panel, useRef<Position>(null))
  const busy = useObservable(studio.state, ({ performing, take }) => performing || take?.state === 'stopping')

  const doubt = ({ target }: PointerEvent) => {
    if (!(target as Element).closest(`.${DISCARD}`)) studio.doubt()
  }
  /** Escape that is typed into a field folds the panel; any other stops the show. */
  function press(event: KeyboardEvent) {
    const { key, repeat, nativeEvent, target } = event
    const typing = target instanceof Element && target.matches('input:not([type="range"])')
    if (key !== 'Escape' || repeat || nativeEvent.isComposing || !typing) return
    event.stopPropagation()
    ;(target as HTMLElement).blur()
    recording.collapse(true)
  }
  return (
    <section
      ref={panel}
      className={`floating-tool tool-panel ${CLASS.recordingStudio}`}
      aria-label={t('录音卡')}
      onKeyDown={press}
      onPointerDown={doubt}
      {...marked(MARK.recordingStudio, MARK.keyExempt)}
    >
      <header {...handle}>
        <strong>{t('录音卡')}</strong>
        {collapsed && <SmallStatus studio={studio} />}
        <Button
          look="quiet"
          dense
          icon={collapsed ? 'down' : 'up'}
          label={t(collapsed ? '展开录音卡' : '收起录音卡')}
          aria-expanded={!collapsed}
          onClick={() => recording.collapse(!collapsed)}
        />
        <Button
          look="quiet"
          dense
          icon="close"
          label={t('关闭')}
          disabled={busy}
          onClick={() => void studio.close()}
        />
      </header>
      {!collapsed && <Work studio={studio} />}
    </section>
  )
}

function SmallStatus({ studio }: { studio: Studio }) {
  const take = useObservable(studio.state, (state) => state.take)
  const preview = usePreviewState(studio)
  const visible = useWindowVisible()
  const live = take?.state === 'recording' && visible
  return (
    <span className="studio-small">
      {t(modeText(take, preview))}{' '}
      {live ? <LiveTime studio={studio} /> : <span className="figure">{formatTime(take?.seconds ?? 0)}</span>}
    </span>
  )
}

function Work({ studio }: { studio: Studio }) {
  const take = useObservable(studio.state, (state) => state.take)
  const notice = useObservable(studio.state, (state) => state.notice)
  const locked = useLocked()
  const destination = useDestination(studio)
  const visible = useWindowVisible()
  const ready = isReady(take)
  const message = notice || take?.message || (ready && locked ? LOCKED : '')
  return (
    <>
      <div className="tool-panel-body slim-bar">
        {visible && <Tape studio={studio} />}
        {ready ? <TakeForm studio={studio} destination={destination} /> : <OutputChoice studio={studio} />}
      </div>
      <footer>
        {message && (
          <p className="soft" role="status">
            {t(message)}
          </p>
        )}
        <Buttons studio={studio} locked={locked} destination={destination} />
      </footer>
    </>
  )
}

function useLocked(): boolean {
  const player = usePlayer()
  usePlayerState(({ showLocked, restore }) => `${showLocked} ${restore}`)
  return useGuards(() => isLocked(player))
}

function OutputChoice({ studio }: { studio: Studio }) {
  const state = useObservable(studio.state)
  const { devices, uid, windowsMode, loading, supported, take } = state
  const standard = devices.find(({ isDefault }) => isDefault)
  let first = t('系统默认输出')
  if (windowsMode === 'exclude-process') first = t('系统声音（自动排除本播放器）')
  else if (standard && uid === '') first = `${first} · ${standard.name}`
  const options = [
    { value: '', label: first },
    ...devices.map(({ uid, name }) => ({ value: uid, label: name })),
  ]
  const none = !loading && supported && devices.length === 0
  const givesWay = windowsMode !== undefined && (uid !== '' || windowsMode === 'endpoint')
  return (
    <div className="take-form">
      <ListChoice
        title="录音通道"
        value={uid}
        options={options}
        disabled={loading || !supported || isWorking(take)}
        onChoose={(chosen) => studio.choose({ uid: chosen })}
      />
      {none && <p className="soft">{t('未找到音频输出，连接后即可开始录音。')}</p>}
      {givesWay && <p className="soft">{t('开始演出播放时，将自动保留已录片段。')}</p>}
    </div>
  )
}

interface ButtonsProps {
  studio: Studio
  locked: boolean
  destination: ReturnType<typeof useDestination>
}

function Buttons({ studio, locked, destination }: ButtonsProps) {
  const { take, performing, confirming, edit, loading, supported, devices, uid } = useObservable(studio.state)
  const preview = usePreviewState(studio)
  const ready = isReady(take)
  const editable = studio.canEdit()
  const empty = edit.end <= edit.start
  const device = devices.find((each) => (uid === '' ? each.isDefault : each.uid === uid))
  const hearing = preview === 'playing' || preview === 'pending'
  return (
    <>
      {(ready || take?.state === 'failed') && (
        <Button
          look={confirming ? 'danger' : 'plain'}
          disabled={performing || locked || (ready && !editable)}
          className={DISCARD}
          onClick={studio.discard}
        >
          {t(confirming ? '确认清除录音' : '清除录音')}
        </Button>
      )}
      {isWorking(take) ? (
        <Button
          look="primary"
          icon="stop"
          disabled={performing || take?.state === 'stopping'}
          onClick={() => void studio.stop()}
        >
          {t('结束录音')}
        </Button>
      ) : ready ? (
        <>
          <Button disabled={!editable || empty} onClick={studio.togglePreview}>
            {t(hearing ? '暂停预听' : '预听片段')}
          </Button>
          <Button
            look="primary"
            busy={performing}
            disabled={!editable || locked || !destination || empty}
            onClick={() => destination && void studio.save(destination)}
          >
            {t(performing ? '正在加入演出' : '加入演出')}
          </Button>
        </>
      ) : (
        <Button
          look="primary"
          icon="record"
          disabled={loading || performing || !supported || !device || take?.retained}
          onClick={() => void studio.start()}
        >
          {t('开始录音')}
        </Button>
      )}
    </>
  )
}
