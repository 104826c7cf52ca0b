import { METER_FLOOR_DB } from '#shared/audio/meter-scale'
import type { PhoneMonitorSnapshot, Stereo } from '#shared/remote/records'
import type { Stop } from '#shared/scope'
import { monitorTrackDetails } from '#shared/stage/monitor-details'
import type { MeterFrame, SpectrumFrame } from '../../audio/meters/analysis-store'
import { analysisNow } from '../../audio/meters/levels'
import { SPECTRUM_FLOOR_DB } from '../../audio/meters/spectrum'
import type { OutputEffects } from '../../effects/output-fx'
import type { Lyrics } from '../../lyrics/lyrics'
import { memo } from '../../player/core/memo'
import type { Player } from '../../player/player'
import type { Stage } from '../../stage/stage'
import { t } from '../../text/i18n'
import type { Timecode } from '../../timecode/timecode'
import type { Transport } from '../state'
import { phoneWaveform } from './phone-waveform'

const EVERY_MS = 125

export interface Displayed {
  readonly stage: Pick<Stage, 'snapshot' | 'notice'>
  readonly lyrics: Pick<Lyrics, 'lyricsEnabled'>
  readonly effects: Pick<OutputEffects, 'outputFx'>
  readonly timecode: Pick<Timecode, 'label'>
}

type Publish = (frame: PhoneMonitorSnapshot) => Promise<{ ok: boolean }>

const tenths = (value: number) => Math.round(value * 10) / 10
const bothTenths = ([left, right]: readonly [number, number]): Stereo => [tenths(left), tenths(right)]

/**
 * Shows the stage to phones for as long as one of them watches: a picture eight times a second, one at a time.
 * Answers how the watching begins and ends.
 */
export function createPhoneDisplay(
  { engine, env, scope }: Player,
  { stage, lyrics, effects, timecode }: Displayed,
  readTransport: () => Transport,
  publish: Publish,
): (watched: boolean) => void {
  let stop: Stop | null = null
  const waveform = memo(
    () => {
      const { track } = stage.snapshot.get()
      return [track?.waveform, track?.waveformDetail]
    },
    (overview, detail) => phoneWaveform({ waveform: overview, waveformDetail: detail }),
  )

  function watch(): Stop {
    let spectrum: SpectrumFrame | null = null
    let meter: MeterFrame | null = null
    const spectra = engine.analysis.subscribe((frame) => {
      spectrum = frame
    }, false)
    const meters = engine.analysis.subscribeMeters((frame) => {
      meter = frame
    }, false)
    let underWay = false
    let delivered: Pick<PhoneMonitorSnapshot, 'trackId' | 'lyricsEnabled' | 'lyrics'> | null = null

    function picture(): PhoneMonitorSnapshot {
      const snapshot = stage.snapshot.get()
      const { track, activeCount, timecodeActive } = snapshot
      const transport = readTransport()
      const { locale, theme } = env.preferences.get()
      const details = monitorTrackDetails(track)
      const sounds = transport.isPlaying || activeCount > 0
      const spectrumEnabled = effects.outputFx.get().spectrum.enabled
      spectra.setActive(sounds && spectrumEnabled)
      meters.setActive(sounds)
      const bands = sounds && spectrumEnabled && spectrum?.available ? pairs(spectrum.db) : []
      const level = sounds && meter?.available ? meter : null
      const isOwn = track !== null && track.id === transport.playingTrackId
      const lyricsEnabled = lyrics.lyricsEnabled()
      return {
        lyricsEnabled,
        lyrics: (lyricsEnabled && isOwn && track.lyrics) || null,
        trackId: track?.id ?? '',
        title: track?.note?.trim() || track?.title || '',
        originalTitle: track?.title ?? '',
        projectName: snapshot.projectName,
        nextTitle: snapshot.nextTitle,
        outputName: t(snapshot.outputName),
        timecode: timecodeActive ? timecode.label.get() : '',
        format: details.format,
        isPlaying: isOwn && transport.isPlaying,
        timecodeActive,
        position: isOwn ? transport.position : details.start,
        duration: track?.duration ?? 0,
        inPoint: details.start,
        outPoint: details.end,
        rate: details.rate,
        pitch: details.soundingPitch,
        preservePitch: details.preservePitch,
        theme: theme === 'light' ? 'light' : 'dark',
        locale,
        spectrumEnabled,
        spectrumAvailable: bands.length > 0,
        metersAvailable: level !== null,
        notice: stage.notice.get(),
        waveform: waveform(),
        spectrum: bands,
        meterDb: level ? bothTenths(level.db) : [METER_FLOOR_DB, METER_FLOOR_DB],
        meterHoldDb: level ? bothTenths(level.holdDb) : [METER_FLOOR_DB, METER_FLOOR_DB],
        overloadRemainingMs: meter ? remaining(meter) : [0, 0],
        sampledAt: env.wallClock(),
      }
    }

    async function send(): Promise<void> {
      underWay = true
      const frame = picture()
      const { lyrics: words, ...rest } = frame
      const isHeld =
        delivered?.trackId === frame.trackId &&
        delivered.lyricsEnabled === frame.lyricsEnabled &&
        delivered.lyrics === words
      // A lost frame is followed by the next one, with its lyrics again.
      const { ok } = await publish(isHeld ? rest : frame).catch(() => ({ ok: false }))
      if (ok) delivered = frame
      underWay = false
    }

    let stopTimer: Stop = () => {}
    const tick = () => {
      stopTimer = env.timer(EVERY_MS, tick)
      if (!underWay) void send()
    }
    tick()
    return () => {
      stopTimer()
      spectra.dispose()
      meters.dispose()
    }
  }

  scope.add(() => stop?.())
  return (watched) => {
    if (watched === (stop !== null)) return
    stop?.()
    stop = watched ? watch() : null
  }
}

/** The louder of each two neighbours. */
const pairs = (levels: Float32Array): number[] =>
  Array.from({ length: Math.ceil(levels.length / 2) }, (_, at) =>
    tenths(Math.max(levels[at * 2]!, levels[at * 2 + 1] ?? SPECTRUM_FLOOR_DB)),
  )

function remaining({ overloadUntil: [left, right] }: MeterFrame): Stereo {
  const now = analysisNow()
  return [Math.max(0, Math.round(left - now)), Math.max(0, Math.round(right - now))]
}
