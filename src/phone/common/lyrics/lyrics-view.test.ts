// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import type { LyricsDocument } from '#shared/lyrics/records'
import { bindTrim, create, type LyricsFrame, merge } from './lyrics-view'

const song: LyricsDocument = {
  version: 1,
  id: 'song',
  fileName: 'song.lrc',
  offsetMs: 0,
  lines: [
    { time: 10, text: 'one' },
    {
      time: 20,
      text: 'two three',
      words: [
        { time: 20, text: 'two ' },
        { time: 22, text: 'three' },
      ],
    },
    { time: 30, text: '' },
  ],
}

let host: HTMLElement
beforeEach(() => {
  host = document.createElement('div')
  localStorage.clear()
})

test('shows the sung line half a second early, with those around it, and lights its words', () => {
  const view = create(host)
  // Draws one frame and returns the texts of the upper, middle and lower row. The view is shared
  // between calls, so each frame follows on from the one before.
  const rows = (position: number, frame: Partial<LyricsFrame> = {}) => {
    view.render({
      document: song,
      position,
      trackId: 'card',
      playing: true,
      revision: 'r',
      trimMs: 0,
      rate: 1,
      scale: 1,
      empty: 'nothing',
      intro: 'intro',
      ...frame,
    })
    return Array.from(host.children, (row) => row.textContent)
  }
  const sung = () =>
    Array.from(host.querySelectorAll<HTMLElement>('.lyrics-word'), ({ dataset }) => dataset.sung)

  expect(rows(0)).toEqual(['', 'intro', 'one'])
  // 9.5 counts as 10, just when the first line begins.
  expect(rows(9.5)).toEqual(['', 'one', 'two three'])
  expect(sung()).toEqual([])
  expect(rows(21.4)).toEqual(['one', 'two three', ''])
  // 21.4 counts as 21.9, short of the second word at 22; 21.6 counts as 22.1 and reaches it.
  expect(sung()).toEqual(['true', 'false'])
  rows(21.6)
  expect(sung()).toEqual(['true', 'true'])
  // Going back within a line must also put out words that were lit.
  rows(20)
  expect(sung()).toEqual(['true', 'false'])
  // Only the middle row shows a blank line as a note sign; as the lower row above it stayed empty.
  expect(rows(30)).toEqual(['two three', '♪', ''])
  // A shift of 500 ms cancels the usual lead, so 19.5 stays 19.5 and the line at 20 is still to
  // come.
  expect(rows(19.5, { trimMs: 500 })).toEqual(['', 'one', 'two three'])
  expect(rows(19.5, { document: null })).toEqual(['', 'nothing', ''])
})

test('a reply without lyrics keeps those that the phone holds, while they are the same', () => {
  type Reply = { id: string; lyricsEnabled: boolean; lyricsRevision: string; lyrics?: LyricsDocument | null }
  const held: Reply = { id: 'card', lyricsEnabled: true, lyricsRevision: 'r', lyrics: song }
  // The field is absent here, not null: `merge` falls back on the held lyrics only when it is
  // undefined.
  const { lyrics: _, ...bare } = held
  expect(merge(held, bare, 'id').lyrics).toBe(song)
  expect(merge(held, { ...bare, id: 'other' }, 'id').lyrics).toBeNull()
  expect(merge(held, { ...bare, lyricsRevision: 's' }, 'id').lyrics).toBeNull()
  expect(merge(held, { ...held, lyricsEnabled: false }, 'id').lyrics).toBeNull()
  // A broken document counts as sent, so it gives null and not the held lyrics.
  expect(merge<Reply>(held, { ...held, lyrics: { broken: true } as never }, 'id').lyrics).toBeNull()
})

test('the shift of a screen is kept in tenths of a second, and told in words', () => {
  host.innerHTML = '<input type="range" min="-3000" max="3000" step="100"><output></output>'
  localStorage.setItem('trim', '250')
  const trim = bindTrim(host, 'trim')
  const input = host.querySelector('input')!
  // The stored 250 is rounded to the slider's step of 100, which gives 300.
  expect([trim.value, host.querySelector('output')!.textContent]).toEqual([300, '+0.3 s'])
  trim.setLanguage('en')
  input.value = '-1500'
  input.dispatchEvent(new Event('input'))
  // While the slider moves, the value follows at once but the stored one waits for the change
  // event.
  expect([trim.value, localStorage.getItem('trim')]).toEqual([-1500, '250'])
  expect(input.getAttribute('aria-valuetext')).toBe('Earlier 1.5 s')
  input.dispatchEvent(new Event('change'))
  expect(localStorage.getItem('trim')).toBe('-1500')
})
