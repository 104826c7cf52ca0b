// @vitest-environment jsdom

import { expect, test } from 'vitest'
import { MIDI_ACTIONS, type MidiAction } from '#shared/control/actions'
import { SCROLL_LIBRARY, SELECT_ADJACENT } from '../keyboard/commands'
import { WAVEFORM_MARKER } from '../keyboard/dispatcher'
import { go } from '../testing/player'

/** A show with a desk on which every action has a control of its own. */
async function withDesk(options: Parameters<typeof go>[0] = {}) {
  const cards = ['a', 'b', 'c'].map((name) => ({ name }))
  const player = await go({ cards, ...options })
  const { midi, control } = player
  midi.plug('desk')
  await control.enable(true)
  const bindings = MIDI_ACTIONS.map(
    ({ action }, at) => ({ action, channel: 1, kind: 'cc', number: at }) as const,
  )
  control.change({ bindings })
  const move = (action: MidiAction, ...values: number[]) => {
    const { number } = bindings.find((binding) => binding.action === action)!
    for (const value of values) midi.send('desk', 0xb0, number, value)
  }
  /** A button is pressed and let go. */
  const push = async (action: MidiAction) => {
    move(action, 127, 0)
    await player.advance(0.1)
  }
  const told: unknown[] = []
  for (const name of [SCROLL_LIBRARY, SELECT_ADJACENT, WAVEFORM_MARKER]) {
    window.addEventListener(name, (event) => told.push((event as CustomEvent).detail ?? name))
  }
  return { player, control, move, push, told }
}

test('pads do what the keys do, but for stop, which is at once', async () => {
  const { player, control, move, push, told } = await withDesk({
    preferences: { escapeFadeOut: true, escapeFadeOutSeconds: 5 },
  })
  player.select('a')
  await push('play')
  expect(player.heard()).toEqual({ a: 1 })
  await push('next')
  await player.advance(5)
  expect(player.heard()).toEqual({ b: 1 })
  await push('toggle')
  await player.advance(1)
  expect(player.heard()).toEqual({})
  await push('toggle')
  await push('stop')
  expect(player.heard()).toEqual({})
  expect(player.card('a').hasPlayed).toBe(true)
  await push('clearPlayed')
  expect(player.card('a').hasPlayed).toBeFalsy()

  move('volume', 127, 64)
  expect(player.store.get().volume).toBe(50)
  control.change({ volumeMode: 'relative-binary-offset', volumeStep: 5 })
  move('volume', 65, 65, 63)
  expect(player.store.get().volume).toBe(55)

  await push('selectNext')
  move('scrollList', 2)
  await push('marker')
  expect(told).toEqual(['right', 96, WAVEFORM_MARKER])
})

test.each([
  ['next', 'PageDown', ['b']],
  ['play', 'Enter', ['a']],
  ['toggle', 'Space', []],
] as const)('a pad and a key that mean %s at the same moment do it once', async (action, key, heard) => {
  const { player, move } = await withDesk({ preferences: { postFadeOut: true } })
  if (action === 'play') player.select('a')
  else await player.open('a')
  await player.advance(1)
  for (const hands of [
    ['pad', 'key'],
    ['key', 'pad'],
  ]) {
    for (const hand of hands) {
      if (hand === 'key') await player.press(key)
      else move(action, 127, 0)
      await player.advance(0.05)
    }
    await player.advance(1)
    expect(Object.keys(player.heard())).toEqual(heard)
    await player.press('Escape')
    await player.open('a')
    await player.advance(1)
    if (action === 'play') await player.press('Escape')
  }
})

test('what lies over the window or is typed keeps the selection still, and the music goes on being steered', async () => {
  const { player, push, told } = await withDesk()
  player.select('a')
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  await push('selectNext')
  await push('play')
  expect([told, player.heard()]).toEqual([[], { a: 1 }])
  field.remove()
  const dialog = document.body.appendChild(document.createElement('div'))
  dialog.setAttribute('role', 'dialog')
  await push('marker')
  dialog.remove()
  expect(told).toEqual([])
})

test('a refusal is told in its words, and nothing happens', async () => {
  const { player, push } = await withDesk()
  player.select('a')
  player.guards.add({ remote: (action, from) => (action === 'play' ? { message: `not by ${from}` } : null) })
  await push('play')
  expect([player.heard(), player.store.get().infoNotice]).toEqual([{}, 'not by midi'])
})
