import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'
import type { AudioTrack, Category, Project, Track } from '../../src/shared/show/records'
import { note } from '../../src/shared/testing/cards'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { demoLyrics, writeDemoLyrics } from './demo-lyrics'

const RATE = 4000
const CATEGORIES: readonly Category[] = [
  { id: 'performance', name: '演出伴奏', color: '#386A92' },
  { id: 'host', name: '主持音乐', color: '#AE642C' },
  { id: 'awards', name: '颁奖音乐', color: '#7A8050' },
  { id: 'foyer', name: '观众入场', color: '#71647F', isStandby: true },
]

interface Song extends Partial<AudioTrack> {
  name: string
  /** Minutes and seconds. */
  time: string
}

const SONGS: readonly Song[] = [
  {
    name: '开场音乐',
    time: '02:48',
    tagLabel: '灯暗起',
    cardColor: '#386A92',
    hasPlayed: true,
    cueIn: 7,
    cueOut: 158,
  },
  { name: '序曲 · 追光', time: '01:36', tagLabel: '追光到位后', cardColor: '#386A92', hasPlayed: true },
  {
    name: '主持人上场',
    time: '03:24',
    tagLabel: '等掌声落',
    solo: true,
    cueIn: 12,
    cueOut: 184,
    waveformMarkers: [55, 130.56],
    waveformMarkerLinks: [{ time: 130.56, targetId: '灯光转场' }],
  },
  { name: '灯光转场', time: '00:45', tagLabel: '灯光组确认', cardColor: '#AE642C' },
  { name: '颁奖背景乐', time: '02:10', tagLabel: '循环到最后一位', loop: true, cueIn: 6, cueOut: 124 },
  { name: '童声合唱伴奏', time: '04:05', solo: true, cardColor: '#52509A' },
  {
    name: '幕间音乐',
    time: '06:30',
    cardColor: '#AE642C',
    cueIn: 187,
    waveformMarkers: [178, 182, 192, 197, 202],
    waveformMarkerLinks: [{ time: 197, targetId: '灯光转场' }],
  },
  { name: '合影快闪', time: '01:12', cardColor: '#386A92' },
  {
    name: '散场音乐',
    time: '05:12',
    jumpToStandby: true,
    standbyCategoryId: 'foyer',
    cueOut: 275,
    cardColor: '#7A8050',
  },
]

const FURTHER = ['暖场音乐 一', '暖场音乐 二', '走台音乐', '颁奖音乐', '礼仪音乐', '抽奖音乐']

/** Between the host's music. */
const TEXTS: readonly Track[] = [
  note('主持提示', {
    categoryId: 'host',
    slot: 2,
    cardColor: '#FFF0D2',
    noteText: '追光到位后主持人上场\n【灯光】全场暗，等待 3 秒 🎬\n\n准备话筒 2 支，确认电量',
    noteRuns: [
      { text: '追光到位后主持人上场\n' },
      { text: '【灯光】全场暗，等待 3 秒 🎬', color: '#B3261E' },
      { text: '\n\n准备话筒 2 支，确认电量' },
    ],
  }),
  note('晚会节目单', {
    kind: 'program',
    categoryId: 'host',
    slot: 3,
    title: '年度晚会节目单',
    programName: '年度晚会节目单',
    cardColor: '#B4F0F0',
    noteRuns: undefined,
    noteText: '19:30 开场音乐\n19:35 主持人致辞\n19:45 童声合唱\n20:00 颁奖\n20:40 合影与散场',
  }),
]

const secondsOf = (time: string) => {
  const [minutes = 0, seconds = 0] = time.split(':').map(Number)
  return minutes * 60 + seconds
}

/** Noise with the levels of a piece of music: parts, beats and an ending. The same seed gives the same file. */
function piece(seed: number, seconds: number): Buffer {
  let state = seed * 7919 + 1
  const random = () => {
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
  const parts = Array.from({ length: 6 + Math.floor(random() * 4) }, (_, at) =>
    at % 2 ? 0.75 + 0.25 * random() : 0.25 + 0.4 * random(),
  )
  const beats = Array.from({ length: 70 + Math.floor(random() * 60) }, (_, at) =>
    at % 4 ? 0.45 + 0.5 * random() : 1,
  )
  const body = Buffer.alloc(Math.round(seconds * RATE) * 2)
  const count = body.length / 2
  for (let at = 0; at < count; at += 1) {
    const done = at / count
    const part = done * parts.length
    const [now, next] = [parts[Math.floor(part)]!, parts[Math.floor(part) + 1] ?? 0.2]
    const loudness = now + (next - now) * Math.max(0, (part % 1) * 8 - 7)
    const beat = done * beats.length
    const hit = beats[Math.floor(beat)]! * Math.exp(-3 * (beat % 1))
    const ends = Math.min(1, done * 60, (1 - done) * 14)
    const level = ends * loudness * (0.42 + 0.58 * hit)
    body.writeInt16LE(Math.round((random() * 2 - 1) * level * 32000), at * 2)
  }
  return wavFile([formatChunk({ channels: 1, rate: RATE }), chunk('data', body)])
}

/** A gala in the middle of its evening, with a rehearsal beside it. */
export async function prepareDemoShow(folder: string): Promise<void> {
  const music = new StoredMusic(folder)
  const card = async (song: Song, at: number): Promise<Track> => {
    const { name, time, ...fields } = song
    const duration = secondsOf(time)
    const mediaId = await music.add(name, piece(at + 1, duration))
    const quickPlayKey = at < 9 ? `Digit${at + 1}` : undefined
    return musicCard(name, {
      solo: false,
      categoryId: 'performance',
      slot: at,
      importedAt: at,
      quickPlayKey,
      duration,
      mediaId,
      lyrics: demoLyrics(name),
      ...fields,
    })
  }
  const main = await Promise.all(SONGS.map(card))
  const rooms = ['foyer', 'foyer', 'host', 'awards', 'awards', 'host']
  const further = await Promise.all(
    FURTHER.map((name, at) =>
      card({ name, time: `0${at + 1}:18`, categoryId: rooms[at]!, slot: at }, SONGS.length + at),
    ),
  )
  const shows: Project[] = [
    { id: 'gala', name: '年度晚会', categories: CATEGORIES, tracks: [...main, ...further, ...TEXTS] },
    {
      id: 'rehearsal',
      name: '彩排',
      categories: CATEGORIES.slice(0, 3).map((category) => ({ ...category, id: `${category.id}-2` })),
      tracks: [{ ...(main[6] as AudioTrack), id: '彩排幕间', categoryId: 'performance-2', slot: 0 }],
    },
  ]
  // One file is gone: its card says so.
  const [broken] = shows[0]!.tracks.filter(({ title }) => title === '合影快闪')
  Object.assign(broken!, { mediaId: '0'.repeat(64) })
  await writeLibrary(folder, shows, { activeCategoryId: 'performance', selectedId: '颁奖背景乐' })
  await music.writeIndex()
  await writeDemoLyrics(folder)
  await writePreferences(folder, { playedTrackStyle: true, durationStatsEnabled: true })
}
