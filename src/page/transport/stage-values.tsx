/*
 * Shows the two figures an operator watches: time on the left of the output, and the output's
 * level and volume. The clock draws the same position twice, once elapsed and once remaining, and
 * a stored preference decides which is large. The output reads the player state and hands volume
 * changes back to ops.
 */
import { playbackSeconds } from '#shared/audio/playback-rate'
import './stage-values.css'
import { VUMeter } from '../audio/meters/vu-meter'
import { Slider } from '../controls/slider'
import { CLASS } from '../marks'
import { useDerived, usePlayer, usePlayerState } from '../player/use-player'
import { setUiPreferences, useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { StageTimeLabel } from './wave/time-label'

/** From a hundred minutes on the large figure needs more room. */
const LONG = 6000

/** How long the music still lasts: what the operator looks for first. */
export function StageClock() {
  const { stage } = usePlayer()
  const { track, positionOf } = useDerived((derived) => derived.transport())
  const previewSeconds = useDerived((derived) => derived.stoppedPosition())
  const { timeDisplaySwapped, preciseTime } = useUiPreferences()
  // Hundredths need the wider form at any length. Otherwise the length at the card's speed
  // decides, and exactly 6000 seconds already counts as long.
  const long = preciseTime || (track !== null && playbackSeconds(track.duration, track.playbackRate) >= LONG)
  // Shared by both labels, so they differ only in direction: unswapped, the primary one counts
  // what remains and the other what has passed.
  const figure = { stageTrack: track, previewSeconds, positionOf }
  return (
    <button
      type="button"
      className={long ? `${CLASS.stageClock} long` : CLASS.stageClock}
      title={t('单击交换时间显示 · 双击新建多端看板')}
      aria-label={t('时间显示：双击新建多端看板')}
      aria-pressed={timeDisplaySwapped}
      data-idle={track === null}
      onClick={() => setUiPreferences({ timeDisplaySwapped: !timeDisplaySwapped })}
      onDoubleClick={(event) => {
        // Both clicks of the pair have fired by now and swapped the figures twice, so they stand
        // as before if the first swap was drawn in between.
        event.preventDefault()
        stage.boards.openMonitor()
      }}
    >
      <StageTimeLabel {...figure} remaining={timeDisplaySwapped} />
      <StageTimeLabel {...figure} remaining={!timeDisplaySwapped} primary />
    </button>
  )
}

/**
 * Level and its place in percent of the width. Ten units take about 14 percent, so 0 stands at 85
 * and leaves room above it.
 */
const SCALE = [
  [-40, 28],
  [-20, 57],
  [-10, 71],
  [0, 85],
] as const

/** What the hall hears: its level, and how loud it is. */
export function StageOutput() {
  const { ops, engine } = usePlayer()
  // While the transport is on the monitor bus, the meter is labelled 主输出 to tell the two apart.
  const monitor = useDerived((derived) => derived.transport().bus === 'monitor')
  const sounds = usePlayerState((state) => state.playingIds.length > 0)
  const volume = usePlayerState((state) => state.volume)
  const name = t(ops.usesSystemVolume() ? '系统音量' : '播放音量')
  return (
    <div className="stage-output">
      <span className="cut">{t(monitor ? '主输出' : '电平')}</span>
      <VUMeter engine={engine} active={sounds} />
      <div className="meter-scale figure" aria-hidden="true">
        {SCALE.map(([level, at]) => (
          <span key={level} style={{ left: `${at}%` }}>
            {`${level}`.replace('-', '−')}
          </span>
        ))}
      </div>
      <span className="cut">{name}</span>
      <div className={`row ${CLASS.masterVolume}`}>
        <Slider aria-label={name} value={volume} onChange={ops.changeVolume} />
        <span className="figure">{volume}</span>
      </div>
    </div>
  )
}
