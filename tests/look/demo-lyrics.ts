import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parseLrc } from '../../src/shared/lyrics/lrc'
import type { LyricsDocument } from '../../src/shared/lyrics/records'

const LINES = [
  '灯光慢慢亮起',
  '我们又在这里相遇',
  '风从海的那边来',
  '带着去年夏天的消息',
  '',
  '把手举起来',
  '让今晚的星星都听见',
  'Sing it to the last row',
]

const SONGS = ['童声合唱伴奏', '颁奖背景乐', '幕间音乐', '开场音乐', '晴天', '晴天（现场）', '海边来信']

const textOf = (name: string) =>
  [`[ti:${name}]`, '[ar:霁川合唱团]', ...LINES.map((line, at) => `[00:${12 + at * 5}.50]${line}`)].join('\n')

const document = (name: string) => parseLrc(textOf(name), `${name}.lrc`)

/** As karaoke files have it: each sign or word at its own time, three tenths after the one before. */
function withWords(song: LyricsDocument): LyricsDocument {
  const lines = song.lines.map((line) => {
    const words = (line.text.match(/[\p{sc=Han}]|[^\p{sc=Han}\s]+\s*/gu) ?? []).map((text, at) => ({
      time: line.time + at * 0.3,
      text,
    }))
    return words.length > 0 ? { ...line, words } : line
  })
  return { ...song, lines }
}

/** What a card of the demo show has: one found by itself, one chosen by hand. */
export function demoLyrics(name: string): LyricsDocument | undefined {
  if (name === '童声合唱伴奏') return { ...withWords(document(name)), match: 'auto' }
  return name === '颁奖背景乐' ? { ...document(name), match: 'manual', offsetMs: -300 } : undefined
}

/** A library of lyrics, and a folder with more of them in the operator's music. */
export async function writeDemoLyrics(folder: string): Promise<void> {
  const library = { version: 1, enabled: true, entries: SONGS.map(document) }
  await writeFile(join(folder, 'pro-settings-lyrics.json'), JSON.stringify(library))
  const music = join(folder, '..', 'Music')
  for (const name of ['排练', '合唱团 2024']) await mkdir(join(music, name), { recursive: true })
  for (const name of ['第 2 首', '第 10 首', ...SONGS])
    await writeFile(join(music, `${name}.lrc`), textOf(name))
}
