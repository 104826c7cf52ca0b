import {
  type CSSProperties,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { monitorNoticeText } from '#shared/stage/notice'
import './board.css'
import { ProSpectrum } from '../../audio/meters/pro-spectrum'
import { ProStereoMeter } from '../../audio/meters/pro-stereo-meter'
import { useOutputFx } from '../../effects/use-output-fx'
import { useLyricsSwitch } from '../../lyrics/use-lyrics'
import { useDerived, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { fullscreenProWindow, type ProWindowView } from '../../windows/pro-window'
import { NOTICE_DURATIONS, type NoticeDurationChoice, NoticeEditor } from '../notice/notice-editor'
import { MonitorNoticeDismiss, MonitorNoticeSurface, useLocalMonitorNotice } from '../notice/notice-surface'
import { MonitorPrograms } from '../programme/monitor-programs'
import { BoardCards } from './cards-section'
import { useBoardChoices } from './choices'
import { BoardClock } from './clock'
import { paintBoardClocks } from './clock-painter'
import { BoardDetails } from './details'
import { DisplayMenu } from './display-menu'
import { BoardHeader } from './header'
import { LyricTrim } from './lyric-trim'
import { MonitorLyrics } from './lyrics'
import { ScaleDialog } from './scale-dialog'
import type { MonitorSnapshot } from './snapshot'
import { MonitorStageCue } from './stage-cue'
import { useFullScreen } from './use-full-screen'
import { BoardWave } from './wave'

interface MonitorViewProps {
  view: ProWindowView
  snapshot: MonitorSnapshot
  /** The outline of the card's sound. */
  path: string
  monitorNumber: number
}

const keep = (event: SyntheticEvent) => event.stopPropagation()

/** One board. It plays nothing and changes nothing of the show; what moves on it follows the playback clock. */
export function MonitorView({ view, snapshot, path, monitorNumber }: MonitorViewProps) {
  const { stage, effects } = usePlayer()
  const { locale } = useUiPreferences()
  const spectrum = useOutputFx().spectrum
  const lyricsEnabled = useLyricsSwitch().enabled
  const delivery = useObservable(stage.assistant.state).cue
  const preferences = useSyncExternalStore(stage.display.subscribeMonitorPreferences, () =>
    stage.display.getMonitorPreferences(monitorNumber),
  )
  const { notice, sharedNotice, dismiss } = useLocalMonitorNotice(stage.notice)
  const fullScreen = useFullScreen(view.window)
  const [choices, choose] = useBoardChoices()
  const [open, setOpen] = useState<'menu' | 'scale' | 'notice' | 'programs' | null>(null)
  const [duration, setDuration] = useState<NoticeDurationChoice>('60000')
  const board = useRef<HTMLDivElement>(null)
  const menu = useRef<HTMLButtonElement>(null)
  const close = () => setOpen(null)

  const { track, isPlaying, activeCount, projectName } = snapshot
  const { largeClock, smallClock, precise, theme, details } = choices
  const showsLyrics = lyricsEnabled && choices.lyrics
  const waiting = delivery && delivery.deliveryId !== choices.dismissedCue ? delivery : null
  const cue = choices.cues ? waiting : null
  const shown = showsLyrics ? 'lyrics' : cue ? 'cue' : 'monitor'
  const sounds = isPlaying || activeCount > 0
  const covered = notice !== null

  useEffect(() => view.setTheme(theme), [view, theme])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these change which clocks there are
  useLayoutEffect(
    () => paintBoardClocks(board.current!, { track, isPlaying, precise, covered }),
    [track, isPlaying, precise, covered, largeClock, smallClock, shown, path, locale],
  )

  const cards = <BoardCards snapshot={snapshot} details={details} />
  const large = <BoardClock kind={largeClock} large {...{ precise, locale }} />
  const noticeLine = notice && (
    <aside className="notice-line" aria-label={t('通知')}>
      <span>{monitorNoticeText(notice)}</span>
      <MonitorNoticeDismiss onDismiss={dismiss} />
    </aside>
  )
  const cuePane = cue && (
    <MonitorStageCue
      delivery={cue}
      compact={showsLyrics}
      textScale={preferences.cue}
      onTextScaleChange={(size) => stage.display.change(monitorNumber, { cue: size })}
      onDismiss={() => choose({ dismissedCue: cue.deliveryId })}
      locale={locale}
    />
  )
  const areas: Record<typeof shown, () => ReactNode> = {
    monitor: () => (
      <>
        {cards}
        <section className="board-clocks">
          {large}
          {smallClock !== 'hidden' && <BoardClock kind={smallClock} {...{ precise, locale }} />}
        </section>
        <section className="board-wave-area" data-covered={covered}>
          <BoardWave {...{ track, path, locale }} />
          <MonitorNoticeSurface notice={notice} onDismiss={dismiss} />
        </section>
        {choices.spectrum && (
          <ProSpectrum
            compact
            active={sounds}
            enabled={spectrum.enabled}
            onEnabledChange={(on) => effects.changeOutputFx((fx) => ({ ...fx, spectrum: { enabled: on } }))}
          />
        )}
      </>
    ),
    cue: () => (
      <>
        <div className="board-strip">
          {cards}
          <BoardClock kind="remaining" {...{ precise, locale }} />
        </div>
        {noticeLine}
        {cuePane}
      </>
    ),
    lyrics: () => (
      <>
        <div className="board-strip">
          <section className="board-cards">
            <div className="current">
              <span className="board-label">{t('同步歌词')}</span>
              <strong>{track ? track.note?.trim() || track.title : t('等待曲目')}</strong>
            </div>
          </section>
          <BoardClock kind="remaining" {...{ precise, locale }} />
        </div>
        {noticeLine}
        <MonitorLyrics
          lyrics={track?.lyrics}
          trackId={track?.id ?? null}
          textScale={preferences.lyrics}
          trimMs={preferences.lyricTrimMs}
          playbackRate={track?.playbackRate ?? 1}
          playing={isPlaying}
          locale={locale}
        />
        {cuePane}
        <footer className="lyrics-foot">
          <span className="cut">{projectName}</span>
          <LyricTrim
            trimMs={preferences.lyricTrimMs}
            onChange={(lyricTrimMs) => stage.display.change(monitorNumber, { lyricTrimMs })}
          />
          <span className="cut">{t('只读歌词 · 声音从电脑输出')}</span>
        </footer>
      </>
    ),
  }

  return (
    // Keys of a board are its own.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds them back
    <div className="board-window" onKeyDown={keep} onKeyUp={keep}>
      <div
        ref={board}
        className="board"
        data-view={shown}
        data-layout={smallClock === 'hidden' ? 'stage' : 'dual'}
        style={{ zoom: preferences.scale / 100 } as CSSProperties}
      >
        <BoardHeader
          {...{ snapshot, choices, choose, fullScreen, menu }}
          number={monitorNumber}
          showsLyrics={lyricsEnabled ? showsLyrics : undefined}
          noticeShown={covered}
          cueWaits={waiting !== null}
          menuOpen={open === 'menu'}
          onMenu={() => setOpen(open === 'menu' ? null : 'menu')}
          onNotice={() => setOpen('notice')}
          onPrograms={() => setOpen('programs')}
          onFullScreen={() => {
            close()
            void fullscreenProWindow(view)
          }}
        />
        <main className="board-main">{areas[shown]()}</main>
        {choices.meter && shown !== 'lyrics' && <ProStereoMeter active={sounds} />}
        {details && shown !== 'lyrics' && <BoardDetails snapshot={snapshot} />}
        {preferences.error && (
          <p className="board-error" role="status">
            {t(preferences.error)}
          </p>
        )}
      </div>
      {open === 'menu' && (
        <DisplayMenu
          opener={menu}
          {...{ choices, choose, preferences, lyricsEnabled }}
          onPreferences={(fields) => stage.display.change(monitorNumber, fields)}
          onScale={() => setOpen('scale')}
          onClose={close}
        />
      )}
      {open === 'scale' && (
        <ScaleDialog
          scale={preferences.scale}
          onChange={(scale) => stage.display.change(monitorNumber, { scale })}
          onClose={close}
        />
      )}
      {open === 'programs' && <ShowPrograms onClose={close} />}
      {open === 'notice' && (
        <NoticeEditor
          text={notice?.text ?? ''}
          duration={duration}
          onDuration={setDuration}
          onClear={
            sharedNotice
              ? () => {
                  stage.notice.clear()
                  close()
                }
              : undefined
          }
          onSend={(text) => {
            stage.notice.send(text, NOTICE_DURATIONS[duration].ms)
            close()
          }}
          onClose={close}
        />
      )}
    </div>
  )
}

/** The running orders of the show that is open now. */
function ShowPrograms({ onClose }: { onClose: () => void }) {
  const tracks = useDerived((derived) => derived.activeProject())?.tracks
  const programs = useMemo(() => tracks?.filter((card) => card.kind === 'program') ?? [], [tracks])
  return <MonitorPrograms programs={programs} onClose={onClose} />
}
