/*
 * Checks in a running player that the coloured text of a note looks and reads the same in the
 * editing field, on its card and in the list, and that phrases can be dropped into it. The editor
 * pairs a textarea with a drawing of the same letters in colour, and the tests hold one against
 * the other. The tests share one app and leave the selected card to the next, so their order
 * counts: the last one works on the long note that the drag test selected.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TextTrack } from '../../src/shared/show/records'
import { note } from '../../src/shared/testing/cards'
import { writeLibrary, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { resizeWindow } from '../harness/window-size'

const TEXT = `【灯光】AVATAR To fi 追光到位后主持人上场，全场暗（等待 3 秒）。\tTab\tx

  a verylongwordthatcannotbreakanywherebecauseithasnoblanks 🎬👨‍👩‍👧
trailing blanks                                                     end
“引号”《书名》、，。！？ WAVE We Yo, “T” P. 1/2 -> 3:45
`

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare()
  const categories = [{ id: 'category', name: '开场', color: '#11a99a' }]
  // The first run of the long note ends after 【灯光】AVATA, so the colour changes inside a word. The
  // slots follow the order of the array: letters gets 0, cue gets 1.
  const tracks = [
    note('letters', {
      noteText: TEXT,
      noteRuns: [{ text: TEXT.slice(0, 9), color: '#a34348' }, { text: TEXT.slice(9) }],
    }),
    note('cue', { noteText: '准备', noteRuns: [{ text: '准备' }], cardColor: '#FFF0D2' }),
  ].map((card, slot): TextTrack => ({ ...card, categoryId: 'category', slot }))
  await writeLibrary(app.folder, [{ id: 'show', name: '演出', categories, tracks }], {
    selectedId: 'letters',
  })
  await writePreferences(app.folder, {})
  await app.open()
  await app.page.locator('[data-startup-splash]').waitFor({ state: 'detached' })
})
afterAll(() => app?.end())

/**
 * A function, because app is unset until beforeAll has run, and because a call after a restart has
 * to look in the page that is current then.
 */
const field = () => app.page.locator('[data-note-editor]')
/** Each piece of the card on the board, and its colour. */
const pieces = () =>
  app.page
    .locator('[data-track-id=cue] .rich-cue-text span')
    .evaluateAll((spans) => spans.map((span) => [span.textContent, getComputedStyle(span).color]))

test('every letter lies on its own in the field, whatever the type, and when the text is scrolled', async () => {
  const { page } = app
  // One ink for all, the caret away, and the field's own letters in place of the drawn ones.
  await page.addStyleTag({
    content: `.cue-mirror span { color: inherit !important }
      .letters .cue-mirror { visibility: hidden }
      .letters textarea { color: var(--ink) !important }`,
  })
  // With true the textarea shows its own letters and the drawing is hidden; with false the drawing
  // shows.
  const picture = async (letters: boolean) => {
    await page.evaluate((on) => document.body.classList.toggle('letters', on), letters)
    return page.locator('.cue-field').screenshot()
  }
  // In order: family, weight, style, alignment, size and scale. They are taken apart by position
  // below, so the order must stay.
  const types = [
    ['inherit', '400', 'normal', 'left', '22px', '1'],
    ['inherit', '700', 'italic', 'right', '17px', '1'],
    ['SimSun, Georgia, serif', '400', 'italic', 'center', '48px', '1'],
    ['Consolas, monospace', '700', 'normal', 'left', '14px', '1.5'],
  ]
  for (const type of types) {
    await field().evaluate((element, [family, weight, style, align, size, scale]) => {
      const editor = element.closest<HTMLElement>('.cue-editor')!
      const set = (name: string, value: string) => editor.style.setProperty(name, value)
      set('--cue-font-family', family!)
      set('--cue-font-weight', weight!)
      set('--cue-font-style', style!)
      set('--cue-text-align', align!)
      set('--cue-font-size', size!)
      set('--scale', scale!)
    }, type)
    // A drawing that failed to follow the scroll would still agree at 0, and differ at 77.
    for (const scrolled of [0, 77]) {
      await field().evaluate((element, top) => {
        element.scrollTop = top
      }, scrolled)
      // The two pictures are compared byte for byte, so a single letter that lies a little off is
      // enough to fail.
      expect((await picture(true)).equals(await picture(false)), `${type} at ${scrolled}`).toBe(true)
    }
  }
})

test('a note written in every way reads the same in field, card and list, after undo and after a restart', async () => {
  const { page } = app
  const session = await page.context().newCDPSession(page)
  const card = () => page.locator('[data-track-id=cue]')
  const written = () => field().inputValue()
  await card().click()
  await field().click()
  await app.press('End')

  // A word that an input method has not finished: the field shows it, but the card must not have
  // it. The insertText below then puts 灯光 in its place.
  await session.send('Input.imeSetComposition', { text: 'deng', selectionStart: 4, selectionEnd: 4 })
  await expect.poll(written).toBe('准备deng')
  expect(await card().textContent()).not.toContain('deng')
  await session.send('Input.insertText', { text: '灯光' })
  // Two steps to the left select just 灯光, the two characters that were put in last.
  await app.press('Shift+ArrowLeft', 'Shift+ArrowLeft')
  // Exact, since the colours in the palette have names that begin with the same words, such as
  // 字体颜色 #A34348.
  await page.getByRole('button', { name: '字体颜色', exact: true }).click()
  await page.getByRole('button', { name: '字体颜色 #A34348' }).click()
  await app.press('Escape')
  // The palette gives the keys back when it has gone.
  await page.locator('[data-note-editor]:focus').waitFor()
  // Drops the selection, so that the phrase goes behind the coloured letters and not over them.
  await app.press('End')
  await app.click('麦克风')
  await expect.poll(written).toContain('麦克风')
  await page.keyboard.type('two 🎬')

  // The value of a textarea has only \n for its line breaks, so the \r\n that is pasted must be
  // read back as one \n.
  await page.evaluate(() => window.ombrixDesktop?.copyText('第一\r\n第二'))
  await field().click({ button: 'right', position: { x: 40, y: 30 } })
  await page.getByRole('menuitem', { name: '粘贴' }).click()
  await expect.poll(written).toContain('第一\n第二')

  const text = await written()
  // Nine is an upper limit and not a count: the edits above must take no more steps than that, and
  // presses beyond the first or the last state must change nothing.
  for (let step = 0; step < 9; step += 1) await app.press('Control+z')
  await expect.poll(written).toBe('准备')
  for (let step = 0; step < 9; step += 1) await app.press('Control+Shift+z')
  await expect.poll(written).toBe(text)

  // The card must hold the whole text before its pieces are taken as the pattern for the list and
  // for the restart.
  await expect.poll(async () => (await pieces()).map(([piece]) => piece).join('')).toBe(text)
  const drawn = await pieces()
  // #A34348 is 163, 67, 72 in the form that getComputedStyle answers. The piece may hold more
  // letters than these two, so it only has to contain them.
  expect(drawn).toContainEqual([expect.stringContaining('灯光'), 'rgb(163, 67, 72)'])
  await page.getByRole('button', { name: '横条列表' }).click()
  await expect.poll(pieces).toEqual(drawn)
  await page.getByRole('button', { name: '卡片阵列' }).click()
  await app.quit()
  await app.open()
  // No card is clicked after the restart, so the note has to come back selected as well as
  // unchanged.
  await expect.poll(written).toBe(text)
  await expect.poll(pieces).toEqual(drawn)
})

test('a phrase that is dragged falls to the letter under the pointer, in a scrolled text too', async () => {
  const { page } = app
  await page.locator('[data-track-id=letters]').click()
  // Until then the field still holds the card before.
  await expect.poll(() => field().inputValue()).toContain('书名')
  const before = await field().inputValue()
  const letter = before.indexOf('书名')
  await field().evaluate((element) => {
    element.scrollTop = 120
  })
  const scrolled = () => page.locator('.cue-mirror').evaluate((drawing) => drawing.scrollTop)
  // The drawing takes over the scroll of the textarea; a letter measured before that would give
  // its old place.
  await expect.poll(scrolled).toBe(120)
  const { x, y } = await page.locator('.cue-mirror div', { hasText: '书名' }).evaluate((line) => {
    const text = line.firstChild!
    const range = document.createRange()
    // Offsets in a range count characters only inside a text node, so the first child of the line
    // has to be one. The range spans 书 alone.
    range.setStart(text, text.textContent!.indexOf('书名'))
    range.setEnd(text, range.startOffset + 1)
    const box = range.getBoundingClientRect()
    // Two pixels inside the left edge, so the nearest gap between letters is the one before 书.
    return { x: box.x + 2, y: box.y + 10 }
  })
  await page.locator('.phrase-chip', { hasText: '演员' }).hover()
  await page.mouse.down()
  await page.mouse.move(x - 40, y, { steps: 4 })
  // The text shows where the phrase would fall as soon as it has noticed the drag.
  const shown = async () => {
    // Going 4 px away and back makes fresh pointer events at each poll, and leaves the pointer on
    // the letter for the drop.
    await page.mouse.move(x - 4, y)
    await page.mouse.move(x, y)
    return page.locator('.cue-drop-caret').count()
  }
  await expect.poll(shown).toBe(1)
  await page.mouse.up()
  // 《书名》 becomes 《【演员】 书名》, with one blank after the phrase.
  const after = `${before.slice(0, letter)}【演员】 ${before.slice(letter)}`
  await expect.poll(() => field().inputValue()).toBe(after)
})

test('in a low window with large letters a note leaves the footer free', async () => {
  const { page } = app
  await resizeWindow(page, 1366, 768)
  for (const scale of [200, 100]) {
    // The click is itself the check: Playwright waits until nothing covers the button, and fails
    // after 5 s. The second round has to reach it while the scale is 200%, so 200 must come first.
    await page.getByRole('button', { name: '界面缩放大小' }).click({ timeout: 5000 })
    await page.getByRole('option', { name: `${scale}%` }).click()
  }
})
