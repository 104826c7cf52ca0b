/*
 * Checks the way from a key press to a chord, an action or a displayed text, and the repair of
 * stored maps. Most cases are rows of a table that feed one pure function; expected maps are
 * mainly written as differences from the defaults.
 */
import { describe, expect, it } from 'vitest'
import { normalizeQuickPlayKey } from './play-keys'
import {
  chordsFromEvent,
  DEFAULT_SHORTCUTS,
  displayShortcut,
  type KeyPress,
  normalizeShortcutMap,
  normalizeShortcuts,
  shortcutActionForEvent,
  shortcutFromEvent,
  stopWhileTyping,
} from './shortcuts'

/**
 * `key` is what the press yields and `code` the physical key, so the two can differ.
 */
const press = (key: string, code: string, held: Partial<KeyPress> = {}): KeyPress => ({
  key,
  code,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  ...held,
})

describe('chords', () => {
  // Control and Meta together give a single `Mod`. Shift+1 is named by its code, not by '!', but
  // the keypad's Enter by its key.
  it.each([
    [press('a', 'KeyA', { ctrlKey: true }), 'Mod+KeyA'],
    [press('a', 'KeyA', { ctrlKey: true, metaKey: true }), 'Mod+KeyA'],
    [press('!', 'Digit1', { shiftKey: true }), 'Shift+Digit1'],
    [press('\u3000', 'Space'), 'Space'],
    [press('Enter', 'NumpadEnter'), 'Enter'],
    [press('F5', ''), 'F5'],
    [press('Shift', 'ShiftLeft', { shiftKey: true }), undefined],
    [press('Tab', 'Tab', { shiftKey: true }), undefined],
  ])('reads %o as %s', (event, chord) => expect(shortcutFromEvent(event)).toBe(chord))

  it.each([
    [press('4', 'Numpad4'), ['Numpad4']],
    [press('ArrowLeft', 'Numpad4'), ['Numpad4', 'ArrowLeft']],
    [press('ArrowUp', 'Numpad8', { ctrlKey: true }), ['Mod+Numpad8', 'Mod+ArrowUp']],
    [press('Tab', 'Tab'), []],
  ])('finds what %o may be given to: %s', (event, chords) => expect(chordsFromEvent(event)).toEqual(chords))

  it('never fires an action from a chord of the waveform', () => {
    const map = { ...DEFAULT_SHORTCUTS, next: 'Shift+ArrowRight' }
    expect(shortcutActionForEvent(press('ArrowRight', 'ArrowRight', { shiftKey: true }), map)).toBeUndefined()
  })

  // The angle brackets show which labels went through the translator.
  it.each([
    ['Mod+Shift+KeyD', 'darwin', '⌘⇧D'],
    ['Mod+Shift+KeyD', 'linux', 'Ctrl + Shift + D'],
    ['', 'linux', '<未设置>'],
    ['Enter', 'linux', '<回车>'],
    ['Digit7', 'linux', '7'],
  ])('shows %s on %s as %s', (chord, platform, text) =>
    expect(displayShortcut(chord, platform, (source) => `<${source}>`)).toBe(text),
  )

  // Escape stops nothing here unless Mod or Alt is held; KeyQ would be typed as text.
  it.each([
    ['Shift+Escape', 'leave-field'],
    ['Mod+Period', 'stop'],
    ['F12', 'stop'],
    ['KeyQ', 'ignore'],
  ])('%s while typing: %s', (chord, answer) => expect(stopWhileTyping(chord)).toBe(answer))

  // A doubled Mod fails because the ordered list keeps it once, so the lengths differ.
  it.each([
    ['Shift+Mod+KeyK', 'Mod+Shift+KeyK'],
    [' F8 ', 'F8'],
    ['Mod+Mod+KeyK', undefined],
    ['Ctrl+KeyK', undefined],
    ['ShiftLeft', undefined],
    ['Mod+', undefined],
    ['1A', undefined],
    ['A'.repeat(97), undefined],
    [7, undefined],
  ])('spells the play key %s as %s', (key, chord) => expect(normalizeQuickPlayKey(key)).toBe(chord))
})

describe('stored maps', () => {
  // With `play` on Space, `toggle` finds its default taken and gets the next free variant,
  // Alt+Space. Both `play` and `stop` claim Escape in the last row: `play` comes earlier and keeps
  // it.
  it.each([
    [null, {}],
    [{ toggle: '' }, { toggle: '' }],
    [{ play: 'Space' }, { play: 'Space', toggle: 'Alt+Space' }],
    [{ selectNext: 'Mod+KeyA' }, { selectNext: 'Mod+KeyA', selectAll: 'Mod+Alt+KeyA' }],
    [{ play: 'Shift+ArrowLeft' }, {}],
    [
      { play: 'Escape', stop: 'Escape', copy: ' Mod+KeyX ' },
      { play: 'Escape', stop: 'Alt+Escape', copy: 'Mod+KeyX' },
    ],
  ])('%o differs from the defaults by %o', (stored, difference) =>
    expect(normalizeShortcutMap(stored)).toEqual({ ...DEFAULT_SHORTCUTS, ...difference }),
  )

  it('travel with portable chords only, and on demand with one for each action', () => {
    // `next` has 42 characters, one more than a portable base may have; `copy` has its modifiers
    // in the wrong order.
    const stored = { play: '', stop: 'Mod+!', next: `K${'e'.repeat(41)}`, copy: 'Shift+Mod+KeyC' }
    expect(normalizeShortcuts(stored)).toEqual({ ...DEFAULT_SHORTCUTS, play: '' })
    const two = { actions: ['play', 'toggle'] as const, preserveUnassigned: false }
    expect(normalizeShortcuts({ play: '', toggle: 'Enter' }, two)).toEqual({
      play: 'Alt+Enter',
      toggle: 'Enter',
    })
  })
})
