// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { StateReply } from '#shared/remote/records'
import type { Command } from '../commands'
import { createPage } from '../page'
import { mergeReply } from '../state'
import { createTracks } from './tracks'

/** The list of a page that is connected, and what it sends. */
function setUp() {
  document.body.innerHTML = `
    <p id="track-count"></p><select id="category"></select><input id="search"><button id="clear-played"></button>
    <div id="track-scroll"><div id="track-list"></div></div>
    <template id="track"><button class="track">
      <span class="name"></span><i class="duration"></i><i class="category"></i><i class="status"></i>
    </button></template>`
  const page = createPage()
  const sent: Command[] = []
  createTracks(page, { send: async (command) => sent.push(command) > 0 })
  const show = (...ids: string[]) => {
    const tracks = ids.map((id) => ({
      id,
      name: id,
      duration: 1,
      rate: 1,
      categoryId: null,
      hasPlayed: false,
    }))
    const reply = { projectId: 'show', tracks, categories: [], projects: [], textCues: [] }
    page.set({
      connection: 'connected',
      state: mergeReply(page.view.state, reply as unknown as StateReply),
    })
  }
  const card = (id: string) => document.querySelector(`[data-id="${id}"]`)!
  const happen = (id: string, event: string) =>
    card(id).dispatchEvent(new MouseEvent(event, { bubbles: true, detail: 1 }))
  return { page, sent, show, card, happen }
}

test('a tap means the card on which the finger came down, whatever has come under it since', () => {
  const { page, sent, show, happen } = setUp()
  show('a', 'b', 'c')
  // Another command awaits its answer: the tap counts all the same.
  page.set({ sending: true })
  happen('b', 'pointerdown')
  show('b', 'c')
  happen('c', 'click')
  expect(sent).toEqual([{ type: 'select', trackId: 'b' }])
})

test('in the prompter a double tap plays, also when an earlier command is answered between its taps', () => {
  const { page, sent, show, happen } = setUp()
  show('a', 'b')
  page.set({ mode: 'prompt', sending: true })
  happen('b', 'pointerdown')
  happen('b', 'click')
  page.set({ sending: false })
  happen('b', 'click')
  expect(sent).toEqual([{ type: 'play', trackId: 'b' }])
})

test('a tap counts while another finger rests on the glass', () => {
  const { sent, show, card } = setUp()
  show('a', 'b')
  document.elementFromPoint = () => card('b')
  card('b').dispatchEvent(Object.assign(new MouseEvent('pointerup'), { isPrimary: false }))
  expect(sent).toEqual([{ type: 'select', trackId: 'b' }])
})
