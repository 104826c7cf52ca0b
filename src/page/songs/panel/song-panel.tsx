import { type KeyboardEvent, useRef } from 'react'
import type { SongMode } from '#shared/songs/records'
import { StatusDot } from '../../controls/badge'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { isOpenNativeSelect } from '../../keyboard/playback-surface'
import { useLinkChoice } from '../../lan/link'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { type Position, useFloatingPanelDrag } from '../../windows/use-floating-panel-drag'
import { Inbox, InboxActions } from './inbox'
import { Invitation } from './invitation'
import { SessionActions } from './session-actions'
import { SongFile } from './song-file'
import { useInbox } from './use-inbox'
import { useOneAction } from './use-one-action'
import '../../windows/tool-panel.css'
import './song-panel.css'

/** Where it was last seen; it opens there again. */
const place: { current: Position | null } = { current: null }

export const TITLES: Record<SongMode, string> = { receive: '扫码收歌', share: '扫码取歌' }

export function SongTransferPanel() {
  const mode = useObservable(usePlayer().songs.panel)
  return mode && <Panel key={mode} mode={mode} />
}

/** Another invitation never stands in the place of one that is being made, or that failed. */
function useSession(mode: SongMode) {
  const { songs } = usePlayer()
  const opening = useObservable(songs.opening)
  const session = useObservable(songs.state, (state) => state?.[mode] ?? null)
  const isOther = mode === 'share' && (opening.busy || opening.error !== '')
  return { opening, session: isOther ? null : session }
}

function Panel({ mode }: { mode: SongMode }) {
  useUiPreferences()
  const { songs } = usePlayer()
  const { opening, session } = useSession(mode)
  const choice = useLinkChoice(session?.urls ?? [])
  const action = useOneAction()
  const panel = useRef<HTMLElement>(null)
  const handle = useFloatingPanelDrag(panel, place)
  const inbox = useInbox()
  const failure = action.failure || opening.error

  function press(event: KeyboardEvent) {
    const { key, repeat, nativeEvent, target } = event
    if (key !== 'Escape' || repeat || nativeEvent.isComposing || isOpenNativeSelect(target)) return
    event.preventDefault()
    event.stopPropagation()
    songs.closePanel()
  }

  const state = choice.link
    ? { receive: '收歌中', share: '分享中' }[mode]
    : session
      ? '等待网络连接'
      : opening.busy
        ? '开启中'
        : '已停止'
  return (
    <section
      ref={panel}
      className="floating-tool tool-panel song-panel"
      aria-label={t(TITLES[mode])}
      onKeyDown={press}
      {...marked(MARK.songTransferPanel, MARK.keyExempt)}
    >
      <header {...handle} title={t('拖动标题栏移动窗口')}>
        <Icon name={mode === 'receive' ? 'import' : 'export'} />
        <strong className="cut">{t(TITLES[mode])}</strong>
        <span className="row soft" role="status">
          <StatusDot on={choice.link !== ''} />
          {t(state)}
        </span>
        <Button look="quiet" dense icon="close" label={t('收起')} onClick={songs.closePanel} />
      </header>
      <div className="tool-panel-body slim-bar">
        {session && <Invitation mode={mode} session={session} choice={choice} />}
        {!session && mode === 'share' && !opening.busy && !opening.error && (
          <p className="soft">{t('分享已结束')}</p>
        )}
        <SessionActions mode={mode} isOpen={session !== null} link={choice.link} action={action} />
        {mode === 'share' && session && (
          <ul className="song-files">
            {session.files.map((file) => (
              <li key={file.name}>
                <SongFile {...file} />
              </li>
            ))}
          </ul>
        )}
        {mode === 'receive' && <Inbox inbox={inbox} action={action} />}
      </div>
      <footer>
        {failure && (
          <p className="failure" role="alert">
            {t(failure)}
          </p>
        )}
        {mode === 'receive' && inbox.items.length > 0 && <InboxActions inbox={inbox} action={action} />}
      </footer>
    </section>
  )
}
