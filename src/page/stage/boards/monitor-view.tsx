import {
  type CSSProperties,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { monitorTrackDetails } from '#shared/stage/monitor-details'
import type { MonitorDisplayFields } from '#shared/stage/monitor-display'
import './board.css'
import { ProStereoMeter } from '../../audio/meters/pro-stereo-meter'
import { useLyricsSwitch } from '../../lyrics/use-lyrics'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { fullscreenProWindow, type ProWindowView } from '../../windows/pro-window'
import { NoticeLine, useLocalMonitorNotice } from '../notice/notice-surface'
import { MonitorPrograms } from '../programme/monitor-programs'
import { BoardCards, BoardStrip } from './cards-section'
import { useBoardChoices } from './choices'
import { paintBoardClocks } from './clock-painter'
import { BoardDetails } from './details'
import { BoardHeader } from './header'
import { MonitorLyrics } from './lyrics'
import { LyricsFoot, LyricsTitle } from './lyrics-frame'
import { MonitorArea } from './monitor-area'
import type { MonitorSnapshot } from './snapshot'
import { MonitorStageCue } from './stage-cue'
import { BoardSurface, type OpenSurface } from './surface'
import { useFullScreen } from './use-full-screen'

interface MonitorViewProps {
  view: ProWindowView
  snapshot: MonitorSnapshot
  monitorNumber: number
}

/** One board. It plays nothing and changes nothing of the show; what moves on it follows the playback clock. */
export function MonitorView({ view, snapshot, monitorNumber }: MonitorViewProps) {
  const { engine, stage } = usePlayer()
  useUiPreferences()
  const lyricsEnabled = useLyricsSwitch().enabled
  const delivery = useObservable(stage.assistant.state).cue
  const preferences = useSyncExternalStore(stage.display.subscribeMonitorPreferences, () =>
    stage.display.getMonitorPreferences(monitorNumber),
  )
  const change = useCallback(
    (fields: MonitorDisplayFields) => stage.display.change(monitorNumber, fields),
    [stage, monitorNumber],
  )
  const { notice, dismiss } = useLocalMonitorNotice(stage.notice)
  const fullScreen = useFullScreen(view.window)
  const [choices, choose] = useBoardChoices()
  const [open, setOpen] = useState<OpenSurface>(null)
  const board = useRef<HTMLDivElement>(null)
  const menu = useRef<HTMLButtonElement>(null)
  const link = useRef<HTMLButtonElement>(null)

  const { track, isPlaying, activeCount, projectName } = snapshot
  const { largeClock, smallClock, precise, theme } = choices
  const waiting = delivery?.deliveryId === choices.dismissedCue ? null : delivery
  const cue = choices.cues ? waiting : null
  const shown = lyricsEnabled && choices.lyrics ? 'lyrics' : cue ? 'cue' : 'monitor'
  const sounds = isPlaying || activeCount > 0
  const covered = notice !== null

  useEffect(() => view.setTheme(theme), [view, theme])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these change which clocks there are
  useLayoutEffect(
    () => paintBoardClocks(board.current!, { track, isPlaying, precise, covered }),
    [track, isPlaying, precise, covered, largeClock, smallClock, shown],
  )

  const noticeLine = notice && <NoticeLine notice={notice} onDismiss={dismiss} />
  const cuePane = cue && (
    <MonitorStageCue
      delivery={cue}
      compact={shown === 'lyrics'}
      textScale={preferences.cue}
      {...{ change, choose }}
    />
  )
  return (
    <div className="board-window">
      <div
        ref={board}
        className="board"
        data-view={shown}
        data-layout={smallClock === 'hidden' ? 'stage' : 'dual'}
        style={{ zoom: preferences.scale / 100 } as CSSProperties}
      >
        <BoardHeader
          {...{ snapshot, choices, choose, fullScreen, menu, link, open }}
          number={monitorNumber}
          showsLyrics={lyricsEnabled ? shown === 'lyrics' : undefined}
          noticeShown={covered}
          cueWaits={waiting !== null}
          onOpen={setOpen}
          onFullScreen={() => void fullscreenProWindow(view)}
        />
        <main className="board-main">
          {shown === 'monitor' && (
            <MonitorArea {...{ snapshot, choices, sounds, notice }} onDismissNotice={dismiss} />
          )}
          {shown === 'cue' && (
            <>
              <BoardStrip precise={precise}>
                <BoardCards snapshot={snapshot} details={choices.details} />
              </BoardStrip>
              {noticeLine}
              {cuePane}
            </>
          )}
          {shown === 'lyrics' && (
            <>
              <BoardStrip precise={precise}>
                <LyricsTitle track={track} />
              </BoardStrip>
              {noticeLine}
              <MonitorLyrics
                lyrics={track?.lyrics}
                trackId={track?.id ?? null}
                textScale={preferences.lyrics}
                trimMs={preferences.lyricTrimMs}
                playbackRate={monitorTrackDetails(track).rate}
                playing={isPlaying}
              />
              {cuePane}
              <LyricsFoot show={projectName} trimMs={preferences.lyricTrimMs} change={change} />
            </>
          )}
        </main>
        {choices.meter && shown !== 'lyrics' && <ProStereoMeter engine={engine} active={sounds} />}
        {choices.details && shown !== 'lyrics' && <BoardDetails snapshot={snapshot} />}
        {preferences.error && (
          <p className="board-error" role="status">
            {t(preferences.error)}
          </p>
        )}
        {open === 'programs' && <MonitorPrograms onClose={() => setOpen(null)} />}
      </div>
      <BoardSurface
        {...{ open, menu, link, choices, choose, preferences, change, lyricsEnabled }}
        noticeText={notice?.text ?? ''}
        onOpen={setOpen}
      />
    </div>
  )
}
