import { type CSSProperties, useEffect } from 'react'
import type { AudioTrack, Track } from '#shared/show/records'
import { playbackClock } from '../audio/clock'
import { AddTile } from '../library/board/add-tile'
import type { CardProps } from '../library/cards/card-state'
import '../library/cards/card-sizes.css'
import { StandbyPlaybackCard } from '../library/cards/standby-tile'
import { TrackCard } from '../library/cards/track-card'
import '../library/board/slot-grid.css'
import { cardSteps } from '../library/board/use-grid-range'
import { setUiPreferences, useUiPreferences } from '../preferences/store'
import { UiPreferencesControls } from '../settings/appearance/ui-preferences-controls'
import './cards.css'
import { words } from './words'

type Sample = Partial<Omit<CardProps, 'track'>> & { name: string; track?: Partial<AudioTrack> }

/** The first window, the smallest window, and a board of 8 × 8. */
const SIZES = [
  [288, 172],
  [155, 105],
  [106, 62],
] as const

/** Seconds that have sounded of the cards that play. */
const PLAYED = 71

const nothing = () => {}
const PLAIN: Omit<CardProps, 'track'> = {
  platform: 'linux',
  actions: {
    onSelect: nothing,
    onPlay: nothing,
    onReorderStart: nothing,
    onReorderEnd: nothing,
    isSwept: () => false,
  },
  monitorEnabled: true,
  monitorPending: false,
  stopAfterPlaying: false,
  selected: false,
  selectionPending: false,
  nowPlaying: false,
  starting: false,
  isPrimary: false,
  preparing: false,
  canPrepare: false,
  canReorder: false,
  dropPlacement: null,
}

/** Parts, beats and an ending, the same ones each time. */
function peaks(seed: number): number[] {
  let state = seed * 7919 + 1
  const random = () => {
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
  const parts = Array.from({ length: 8 }, (_, at) => (at % 2 ? 0.7 : 0.25) + 0.3 * random())
  return Array.from({ length: 512 }, (_, at) => {
    const beat = 0.3 + 0.7 * Math.exp(-3 * (((at * 90) / 512) % 1))
    const ends = Math.min(1, at / 9, (512 - at) / 36)
    return (ends * parts[at >> 6]! * beat * (0.7 + 0.3 * random())) ** 1.6
  })
}

const WAVES = Array.from({ length: 24 }, (_, at) => peaks(at + 1))

function song(id: string, title: string, seed: number, fields: Partial<AudioTrack> = {}): Track {
  return {
    id,
    title,
    fileName: title,
    format: 'WAV',
    categoryId: '',
    color: 'teal',
    duration: 168,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    loop: false,
    solo: false,
    status: 'ready',
    quickPlayKey: `Digit${(seed % 9) + 1}`,
    waveform: WAVES[seed % WAVES.length]!,
    ...fields,
  }
}

const STATES: readonly Sample[] = [
  { name: 'idle', track: { tagLabel: '灯暗起', cardColor: '#386A92', cueIn: 7, cueOut: 158 } },
  { name: 'selected', selected: true, track: { tagLabel: '循环到最后一位', loop: true, cueIn: 8 } },
  { name: 'playing', nowPlaying: true, track: { tagLabel: '等掌声落', solo: true, cueIn: 10, cueOut: 150 } },
  { name: 'playing selected', nowPlaying: true, selected: true, track: { tagLabel: '等掌声落', solo: true } },
  { name: 'paused', isPrimary: true, track: { tagLabel: '等掌声落', solo: true, hasPlayed: true } },
  { name: 'paused selected', isPrimary: true, selected: true, track: { tagLabel: '等掌声落' } },
  { name: 'played', track: { hasPlayed: true, tagLabel: '追光到位后', cardColor: '#386A92' } },
  { name: 'played selected', selected: true, track: { hasPlayed: true, cardColor: '#386A92' } },
  { name: 'checking', track: { status: 'checking', waveform: [] } },
  { name: 'checking selected', selected: true, track: { status: 'checking' } },
  { name: 'preparing', preparing: true, track: { cardColor: '#52509A' } },
  { name: 'starting', starting: true, track: { cardColor: '#52509A' } },
  { name: 'failed', track: { status: 'error', cardColor: '#386A92' } },
  { name: 'failed selected', selected: true, track: { status: 'error', cardColor: '#386A92' } },
  { name: 'interrupted', playbackFailure: '播放中断', track: { cardColor: '#AE642C' } },
  { name: 'monitor', track: { monitorOutput: true, tagLabel: '只进监听' } },
  { name: 'monitor selected', selected: true, track: { monitorOutput: true, tagLabel: '只进监听' } },
  { name: 'monitor playing', nowPlaying: true, track: { monitorOutput: true, tagLabel: '只进监听' } },
  { name: 'monitor paused', isPrimary: true, track: { monitorOutput: true, tagLabel: '只进监听' } },
  {
    name: 'marks',
    stopAfterPlaying: true,
    markerLinkSources: [{ sourceId: 'a', sourceTitle: '开场', time: 3 }],
    track: { jumpToStandby: true, playbackRate: 1.1, pitchSemitones: 2, loop: true, solo: true },
  },
]

const PRESETS = '#923D37 #AE642C #7A8050 #196860 #386A92 #52509A #71647F #A04F70 #A39232 #E7CAA3'.split(' ')

const FILLED: readonly Sample[] = [
  ...PRESETS.map((cardColor) => ({ name: cardColor, track: { cardColor, tagLabel: '灯暗起' } })),
  { name: 'selected', selected: true, track: { cardColor: '#386A92' } },
  { name: 'played', track: { hasPlayed: true } },
  { name: 'playing', nowPlaying: true, track: { cardColor: '#386A92' } },
  { name: 'paused', isPrimary: true, track: { cardColor: '#386A92' } },
  { name: 'paused selected', isPrimary: true, selected: true, track: { cardColor: '#386A92' } },
  { name: 'failed', track: { status: 'error', cardColor: '#386A92' } },
  { name: 'monitor', track: { monitorOutput: true, cardColor: '#386A92' } },
  { name: 'monitor paused', isPrimary: true, track: { monitorOutput: true, cardColor: '#386A92' } },
]

/** Every state of a card side by side, at the three sizes that the window gives it. */
export function CardSheet() {
  useUiPreferences()
  const filled = location.search === '?cards=filled'
  useEffect(() => setUiPreferences({ playedTrackStyle: true, fullCardColor: filled }), [filled])
  const samples = filled ? FILLED : STATES
  useEffect(() => {
    const ids = SIZES.flatMap(([width]) => samples.map((_, at) => `${width}-${at}`))
    playbackClock.publish(Object.fromEntries(ids.map((id) => [id, PLAYED])))
  }, [samples])
  return (
    <div className={filled ? 'card-sheet filled' : 'card-sheet'}>
      {SIZES.map(([width, height]) => {
        const { musicMaxWidth, musicMaxHeight } = cardSteps(width, height)
        return (
          <div
            key={width}
            className="card-sizes"
            data-music-max-width={musicMaxWidth}
            data-music-max-height={musicMaxHeight}
            style={{ '--width': `${width}px`, '--height': `${height}px` } as CSSProperties}
          >
            {samples.map(({ name, track, ...state }, at) => (
              <figure key={name}>
                {width === 288 && <figcaption>{name}</figcaption>}
                <TrackCard
                  {...PLAIN}
                  {...state}
                  displayActive
                  track={song(
                    `${width}-${at}`,
                    words('主持人上场音乐', 'Host Entrance Music'),
                    at + 1,
                    track,
                  )}
                />
              </figure>
            ))}
            {!filled && <OtherCells />}
          </div>
        )
      })}
      <UiPreferencesControls />
    </div>
  )
}

function OtherCells() {
  const text = {
    ...song('note', '', 0),
    kind: 'note',
    noteText: '主持人说“有请”，再放童声合唱',
    noteFontWeight: 'bold',
  }
  const sheet = { ...text, id: 'sheet', kind: 'program', programName: '年度晚会流程', cardColor: '#B4F0F0' }
  const standby = {
    id: 'standby',
    trackId: 'a',
    title: '暖场音乐 一',
    sourceTrackId: 'b',
    sourceCategoryId: '',
    sourceProjectId: '',
    playing: true,
  }
  return (
    <>
      <figure>
        <TrackCard {...PLAIN} displayActive track={{ ...text, cardColor: '#FFF0D2' } as unknown as Track} />
      </figure>
      <figure>
        <TrackCard {...PLAIN} displayActive selected track={sheet as unknown as Track} />
      </figure>
      <figure>
        <StandbyPlaybackCard status={standby} />
      </figure>
      <figure>
        <AddTile slot={0} target={false} hasShow showLocked={false} onImport={nothing} />
      </figure>
    </>
  )
}
