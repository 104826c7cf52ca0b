// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '#shared/keyboard/shortcuts'
import type { KeyboardCommands } from './commands'
import { installKeyboard, WAVEFORM_AMPLITUDE, WAVEFORM_MARKER, WAVEFORM_ZOOM } from './dispatcher'
import { installPlaybackFocusHandoff } from './playback-focus'

/** What happened: the names of commands and events, in order. */
let done: string[]
let shortcuts: ShortcutMap
let programmeOpen: boolean
let selected: readonly string[]
let stop: () => void

const commands = new Proxy({} as KeyboardCommands, {
  get: (_, name: string) => {
    if (name === 'isProgramOpen') return () => programmeOpen
    if (name === 'duckShortcut') return () => 'KeyK'
    if (name === 'waveformMarkerShortcut') return () => 'KeyM'
    if (name === 'quickPlayForKey')
      return (chord: string) => (['KeyQ', 'KeyK', 'KeyM'].includes(chord) ? () => done.push('card') : null)
    if (name === 'onDelete') return undefined
    return (value?: string) => done.push(value ? `${name} ${value}` : name)
  },
})

beforeEach(() => {
  done = []
  shortcuts = { ...DEFAULT_SHORTCUTS, volumeUp: 'Equal', scrollDown: 'KeyJ', selectNext: 'ArrowDown' }
  programmeOpen = false
  selected = ['selected']
  stop = installKeyboard({
    page: document,
    commands,
    platform: 'linux',
    shortcuts: () => shortcuts,
    selectedIds: () => selected,
  })
  for (const name of [WAVEFORM_ZOOM, WAVEFORM_AMPLITUDE, WAVEFORM_MARKER])
    window.addEventListener(name, heard)
  document.body.addEventListener('keydown', reached)
})
afterEach(() => {
  stop()
  for (const name of [WAVEFORM_ZOOM, WAVEFORM_AMPLITUDE, WAVEFORM_MARKER])
    window.removeEventListener(name, heard)
  document.body.removeEventListener('keydown', reached)
  document.body.innerHTML = ''
})
const heard = (event: Event) => done.push(`${event.type} ${(event as CustomEvent).detail ?? ''}`.trim())
const reached = () => done.push('page')

const CODES: Record<string, string> = { ' ': 'Space' }

/** Presses a key such as "Control+ArrowUp" on the element with the identifier "here", or on the body. */
function press(keys: string, repeat = false): string {
  done.length = 0
  const parts = keys.split('+')
  const key = parts.pop()!
  const target = document.querySelector<HTMLElement>('#here') ?? document.body
  target.focus()
  target.dispatchEvent(
    new KeyboardEvent('keydown', {
      key,
      code: CODES[key] ?? (/^[a-z]$/.test(key) ? `Key${key.toUpperCase()}` : key),
      ctrlKey: parts.includes('Control'),
      metaKey: parts.includes('Meta'),
      altKey: parts.includes('Alt'),
      shiftKey: parts.includes('Shift'),
      repeat,
      bubbles: true,
      cancelable: true,
    }),
  )
  return done.join()
}

const EXEMPT = 'data-playback-key-exempt="true"'
const SETTINGS = '<div role="dialog" data-playback-settings="true" tabindex="-1" id="here">'
const card = (id: string) =>
  `<div class="track-card" data-track-id="${id}" role="button" tabindex="0" id="here">`

/** Where the focus is and what is open; the key; who gets it: a command, an event or the page. */
const CASES: [where: string, html: string, keys: Record<string, string>][] = [
  [
    'nowhere',
    '',
    {
      Enter: 'onEnter',
      ' ': 'onSpace',
      Escape: 'onEscape',
      PageDown: 'onNext',
      'Control+a': 'onSelectAll',
      'Meta+a': 'onSelectAll',
      q: 'card',
      k: 'onDuck',
      m: WAVEFORM_MARKER,
      x: 'page',
      Tab: 'page',
      Delete: 'page',
      'Shift+ArrowRight': `${WAVEFORM_ZOOM} 1`,
      'Control+ArrowUp': `${WAVEFORM_AMPLITUDE} 1`,
      'Meta+ArrowUp': 'page',
    },
  ],
  ['the splash', '<i data-startup-splash></i>', { ' ': 'page', Escape: 'page' }],
  ['the choice of a standby room', '<i data-standby-destination-dialog="true"></i>', { ' ': 'page' }],
  [
    'a text field',
    '<input id="here">',
    {
      ' ': 'page',
      Enter: 'page',
      PageDown: 'page',
      q: 'page',
      'Shift+ArrowLeft': 'page',
      'Control+a': 'page',
    },
  ],
  [
    'the song panel',
    '<div data-song-transfer-panel="true"><a id="here" href="#">a</a></div>',
    { ' ': 'page' },
  ],
  [
    'the recording studio',
    '<div data-recording-studio="true"><button id="here"></button></div>',
    { ' ': 'page', Escape: 'onEscape' },
  ],
  [
    'a button',
    '<button id="here"></button>',
    { ' ': 'onSpace', Enter: 'page', PageDown: 'onNext', m: 'page' },
  ],
  [
    'a control that owns its keys',
    '<div data-waveform-controls="true"><button id="here"></button></div>',
    { ' ': 'page', Enter: 'page', ArrowLeft: 'page', PageDown: 'onNext' },
  ],
  [
    'a list of the monitor output',
    '<div data-monitor-output-controls="true"><select id="here"></select></div>',
    { ' ': 'page', ArrowDown: 'page', PageDown: 'onNext' },
  ],
  [
    'a region with plain keys of its own',
    `<div ${EXEMPT}><button id="here"></button></div>`,
    {
      ' ': 'onSpace',
      Enter: 'page',
      PageDown: 'page',
      Escape: 'page',
      q: 'page',
      'Shift+ArrowRight': 'page',
    },
  ],
  [
    'a grip in such a region',
    `<div ${EXEMPT}><button role="slider" id="here"></button></div>`,
    { ArrowLeft: 'page', ArrowDown: 'page', 'Shift+ArrowRight': `${WAVEFORM_ZOOM} 1`, PageDown: 'onNext' },
  ],
  [
    'a knob of an effect',
    `<div class="effect-panel" ${EXEMPT}><div role="slider" tabindex="0" id="here"></div></div>`,
    { PageDown: 'page', 'Shift+ArrowRight': 'page', q: 'page', Escape: 'page', ' ': 'onSpace' },
  ],
  [
    'the inspector',
    `<div class="inspector" ${EXEMPT}><button id="here"></button></div>`,
    { Escape: 'onEscape', ' ': 'onSpace', Enter: 'page', q: 'page', PageDown: 'page' },
  ],
  [
    'a volume slider',
    '<input type="range" id="here">',
    { ArrowUp: 'page', Equal: 'page', Escape: 'onEscape' },
  ],
  [
    'a divider',
    '<div role="separator" tabindex="0" id="here"></div>',
    {
      ArrowDown: 'onSelectNext',
      ArrowLeft: 'page',
      'Shift+ArrowLeft': 'page',
      Enter: 'onEnter',
      Escape: 'onEscape',
    },
  ],
  [
    'a divider that is being moved',
    '<div class="resizing-panel"><div role="separator" tabindex="0" id="here"></div></div>',
    { Escape: 'page' },
  ],
  ['a card', card('other'), { Enter: 'page', ' ': 'onSpace', m: WAVEFORM_MARKER }],
  ['the selected card', card('selected'), { Enter: 'onEnter' }],
  [
    'a dialog',
    '<div role="dialog"><button id="here"></button></div>',
    { ' ': 'onSpace', Escape: 'onEscape', Enter: 'page', PageDown: 'page' },
  ],
  ['a field of a dialog', '<div role="dialog"><input id="here"></div>', { ' ': 'page', Escape: 'onEscape' }],
  [
    'a button of the package dialog',
    '<div role="dialog" data-package-dialog="true"><button id="here"></button></div>',
    { ' ': 'page' },
  ],
  [
    'the function menu itself',
    SETTINGS,
    { ' ': 'onSpace', Enter: 'onEnter', Escape: 'onEscape', PageDown: 'onNext', 'Control+a': 'page' },
  ],
  [
    'a recorder that waits for a key',
    `${SETTINGS.replace('id="here"', '')}<button data-shortcut-capture="true" id="here"></button>`,
    { ' ': 'page', Escape: 'page', Enter: 'page' },
  ],
  [
    'the page while a recorder waits',
    '<div role="dialog" tabindex="0" id="here"></div><button data-shortcut-capture="true"></button>',
    { ' ': 'page', Escape: 'page' },
  ],
]

describe.each(CASES)('a key pressed in %s', (_, html, keys) => {
  it.each(Object.entries(keys))('%s', (key, who) => {
    document.body.innerHTML = html
    expect(press(key)).toBe(who)
  })
})

it('neither zooms nor marks while a menu is open', () => {
  document.body.innerHTML = '<div role="menu" data-escape-dismiss="true"></div>'
  expect([press('Shift+ArrowRight'), press('m')]).toEqual(['page', 'page'])
})

it('plays with Enter what is selected since a card was clicked, but selects a card that was reached with Tab', () => {
  const stopHandoff = installPlaybackFocusHandoff(document)
  for (const [touch, expected] of [
    [new Event('pointerdown', { bubbles: true }), 'onEnter'],
    [new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }), 'page'],
  ] as const) {
    document.body.innerHTML = card('selected')
    document.body.dispatchEvent(touch)
    document.querySelector<HTMLElement>('#here')!.focus()
    selected = ['next']
    expect(press('Enter')).toBe(expected)
  }
  stopHandoff()
})

it('closes the programme sheet with Enter, and still pauses', () => {
  programmeOpen = true
  expect([press('Enter'), press(' '), press('PageDown')]).toEqual(['onCloseProgram', 'onSpace', 'page'])
})

it('fires once for each press; only scrolling and zooming go on', () => {
  expect([press('PageDown', true), press('k', true), press('j', true)]).toEqual(['', '', 'onScrollDown'])
  expect(press('Shift+ArrowLeft', true)).toBe(`${WAVEFORM_ZOOM} -1`)
})

it('gives the next key to the show, whatever had the focus', () => {
  document.body.innerHTML = '<button id="here"></button>'
  press('PageDown')
  expect(document.activeElement).toBe(document.body)
})

describe('a text field that goes away while somebody types', () => {
  /** Something else takes its place, and the focus. */
  const typeAndLose = (last = 'a', field = '<input id="here">') => {
    document.body.innerHTML = field
    press(last)
    document.body.innerHTML = '<button id="here"></button>'
  }

  it.each(['<input id="here">', '<textarea id="here"></textarea>'])(
    'has the next keys all the same: %s',
    (field) => {
      typeAndLose('a', field)
      expect([press(' '), press('PageDown'), press('q')]).toEqual([
        'onLostField',
        'onLostField',
        'onLostField',
      ])
      expect([press('Escape'), press('Escape')]).toEqual(['onLeftField Esc', 'onEscape'])
    },
  )

  it('has the key that drops the syllables of an input method', () => {
    document.body.innerHTML = '<input id="here">'
    press('a')
    document.querySelector('input')!.dispatchEvent(new Event('compositionstart', { bubbles: true }))
    document.body.innerHTML = '<button id="here"></button>'
    const heard = [press('Escape'), press('Escape'), press('Escape')]
    expect(heard).toEqual(['onLostField', 'onLeftField Esc', 'onEscape'])
  })

  it('leaves the stop key what it does while somebody types', () => {
    shortcuts = { ...shortcuts, stop: 'F12' }
    typeAndLose()
    expect([press('F12'), press(' ')]).toEqual(['onEscape', 'onSpace'])
  })

  it('gives the keys back after a pause', () => {
    vi.useFakeTimers()
    typeAndLose()
    vi.advanceTimersByTime(1500)
    expect(press(' ')).toBe('onLostField')
    vi.advanceTimersByTime(2500)
    expect(press(' ')).toBe('onSpace')
    vi.useRealTimers()
  })

  it.each(['Enter', 'Tab', 'Escape'])('was left by the operator himself with %s', (key) => {
    typeAndLose(key)
    expect(press(' ')).toContain('onSpace')
  })

  it('was left by the operator himself with the mouse', () => {
    typeAndLose()
    document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    expect(press(' ')).toBe('onSpace')
  })

  it.each([
    ['a dialog that opens by itself', '', '<div role="dialog"><button></button></div>', 'onLostField'],
    ['another control beside it', '<button></button>', '', 'onSpace'],
  ])('has lost the focus to %s', (_, beside, later, who) => {
    document.body.innerHTML = `<input id="here">${beside}`
    press('a')
    document.querySelector('input')!.id = ''
    document.body.insertAdjacentHTML('beforeend', later)
    document.querySelector('button')!.id = 'here'
    expect(press(' ')).toBe(who)
  })

  it('goes on with the next line of a text', () => {
    typeAndLose('Enter', '<textarea id="here"></textarea>')
    expect(press(' ')).toBe('onLostField')
  })
})

describe('the stop key in a text field', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    document.body.innerHTML = '<input id="here">'
  })
  afterEach(() => void vi.useRealTimers())

  it('lets the field throw away what was typed, then leaves it', () => {
    const field = document.querySelector('input')!
    const seen: string[] = []
    field.addEventListener('keydown', () => seen.push('key'))
    field.addEventListener('blur', () => seen.push('left'))
    expect(press('Escape')).toBe('page')
    expect(seen).toEqual(['key'])
    vi.runAllTimers()
    expect(seen).toEqual(['key', 'left'])
    expect(done).toEqual(['page', 'onLeftField Esc'])
  })

  it('stops the music the second time, however soon that comes', () => {
    press('Escape')
    expect(press('Escape')).toBe('onLeftField Esc,onEscape')
  })

  it('stops at once when no text can hold it', () => {
    shortcuts = { ...shortcuts, stop: 'F12' }
    expect(press('F12')).toBe('onEscape')
  })
})
