// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'
import { TestAnalyser } from '../../testing/audio-graph'
import { createPage } from '../../testing/draw'
import { go, type TestPlayer } from '../../testing/player'
import { effectWindowBounds } from './windows/bounds'
import { ProFxWindows } from './windows/fx-windows'

let player: TestPlayer
let page: ReturnType<typeof createPage>

beforeEach(async () => {
  // jsdom has no layout and no ResizeObserver, so an empty one lets the windows mount.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // The nodes capture the pointer on press, which jsdom doesn't offer.
  Element.prototype.setPointerCapture = () => {}
  HTMLCanvasElement.prototype.getContext = () => null
  player = await go({ cards: [{ name: 'song' }] })
  page = createPage(player)
  // Drawn with no effect open; each test opens what it needs through the player.
  await page.draw(<ProFxWindows />)
})
// The page goes first, so that its components unsubscribe while the player still exists.
afterEach(async () => {
  await page.end()
  player.scope.dispose()
  vi.unstubAllGlobals()
})

/**
 * Replaces all effect settings, not just those of the named effect, before the window opens. What
 * is left out of fx is filled in by normalizeOutputFx.
 */
const open = (id: Parameters<TestPlayer['effects']['openEffect']>[0], fx: unknown = {}) =>
  act(async () => {
    player.effects.changeOutputFx(() => normalizeOutputFx(fx))
    player.effects.openEffect(id)
  })
const fx = (): OutputFx => player.effects.outputFx.get()
/**
 * Finds by the Chinese label, so a changed label breaks the tests that use it.
 */
const named = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!
const text = (selector: string) => document.querySelector(selector)!.textContent!
const click = (name: string) => act(async () => named(name).click())
const send = (target: Element, event: Event) => act(async () => void target.dispatchEvent(event))
/**
 * Has to bubble, because React listens at the root and not on the element.
 */
const key = (target: Element, name: string, more = {}) =>
  send(target, new KeyboardEvent('keydown', { key: name, bubbles: true, ...more }))

describe('equaliser', () => {
  test('a cut filter has a cutoff in place of a gain, which waits for the next shelf', async () => {
    await open('eq', { enabled: true, eq: { low: 5, bands: { low: { frequency: 300 } } } })
    const shape = named('低频滤波形状') as HTMLSelectElement
    shape.value = 'highpass'
    await send(shape, new Event('change', { bubbles: true }))
    // The gain of 5 survives the change to a filter that doesn't use it.
    expect(fx().eq).toMatchObject({ low: 5, bands: { low: { type: 'highpass', frequency: 300 } } })
    expect(named('低频截止频率').getAttribute('aria-valuetext')).toBe('300 Hz')
    expect(text('.eq-band')).toContain('低于截止点逐渐衰减')
    // A reset brings back type, frequency and gain together.
    await click('重置低频频段')
    expect(fx().eq).toMatchObject({ low: 0, bands: { low: { type: 'lowshelf', frequency: 120 } } })
  })

  test('a shelf follows the hand with twice the gain, and a cut band has none', async () => {
    await open('eq', { enabled: true, eq: { bands: { high: { type: 'lowpass' } } } })
    vi.stubGlobal(
      'DOMPoint',
      class {
        constructor(
          public x: number,
          public y: number,
        ) {}
        matrixTransform = () => this
      },
    )
    // The matrix must not be null, or the node would drop the move. Its inverse may be, as the
    // point above ignores it.
    Object.assign(SVGElement.prototype, { getScreenCTM: () => ({ inverse: () => null }) })
    const drag = async (name: string, x: number, y: number) => {
      for (const [type, clientX, clientY] of [
        ['down', 0, 0],
        ['move', x, y],
        ['up', x, y],
      ] as const) {
        // A mouse event brings coordinates and button 0, which the press requires; the pointer id
        // is added because the node compares it on each move and release.
        const event = new MouseEvent(`pointer${type}`, { bubbles: true, clientX, clientY })
        await send(named(name), Object.assign(event, { pointerId: 1 }))
      }
    }
    // A quarter of the range of 24 dB up, and a tenth of the axis from 20 Hz to 20 kHz to the right.
    await drag('低频图形控制', 89, -19.5)
    // 19.5 of 78 units is a quarter of 24 dB, so 6 dB, doubled to 12 for the shelf. A tenth of the
    // axis multiplies by 1000 to the power 0.1, about 1.995, which takes 120 Hz to 239.
    expect(fx().eq).toMatchObject({ low: 12, bands: { low: { frequency: 239 } } })
    await drag('高频图形控制', -89, -19.5)
    // To the left the same factor divides: 10000 / 1.995 gives 5012. The upward part of the drag
    // leaves the gain at 0, as a cut filter's edit carries none.
    expect(fx().eq).toMatchObject({ high: 0, bands: { high: { frequency: 5012 } } })
  })

  test('keys move a band by semitones and half decibels, or finely', async () => {
    await open('eq')
    const node = named('低中频图形控制')
    await key(node, 'ArrowRight')
    await key(node, 'ArrowUp')
    await key(node, 'ArrowUp', { shiftKey: true })
    // One semitone above 500 Hz is 529.7, rounded to 530; a plain step of 0.5 dB and a fine one of
    // 0.1 make 0.6.
    expect(fx().eq).toMatchObject({ lowMid: 0.6, bands: { lowMid: { frequency: 530 } } })
    expect(text('.selected-band')).toContain('低中频钟形530 Hz+0.6 dB')
  })
})

// Three states of the tube: everything off, switched on with nothing playing, and switched on with
// a mix of 0, which lets the sound through unchanged.
test.each([
  [{}, '染色已旁通', '中度染色'],
  [{ enabled: true, tube: { enabled: true, drive: 3, warmth: 20, mix: 20 } }, '已启用 · 待播放', '轻微染色'],
  [{ enabled: true, tube: { enabled: true, mix: 0 } }, '已启用 · 原声直通', '自定义'],
])('the tube panel with %j says "%s"', async (settings, state, preset) => {
  await open('tube', settings)
  expect([text('.tube-display .state'), text('.tube-presets [role=status]')]).toEqual([state, preset])
  await act(async () => document.querySelector<HTMLElement>('.tube-presets button:last-child')!.click())
  expect(fx().tube).toMatchObject({ drive: 12, warmth: 75, mix: 70 })
  // A preset changes the tube's values but not the main switch, which stays off in the first case.
  expect(fx().enabled).toBe('enabled' in settings)
})

test('displays follow the sound about ten times a second, and show nothing when it ends', async () => {
  await open('compressor', { enabled: true, compressor: { enabled: true } })
  const level = () => text('.output-meters .level')
  expect([level(), text('.reduction p')]).toEqual(['—', '0.0 dB'])
  await act(async () => {
    await player.open('song')
    await player.advance(0.1)
  })
  const { nodes } = player.audio.contexts[0]!
  // The fake compressor reports a steady reduction, while the analyser's samples follow the clock,
  // so that successive readings differ.
  for (const node of nodes) {
    if ('reduction' in node) node.reduction = -4.3
    if (node instanceof TestAnalyser) node.samples = () => Math.sin(player.env.now())
  }
  const seen = new Set<string>()
  // One second in 60 frames. Readings less than 95 ms apart are dropped, which leaves about ten;
  // the set counts distinct labels, so the bounds leave room for repeats while a redraw on each
  // frame would exceed them.
  for (let frame = 0; frame < 60; frame += 1) {
    await act(() => player.advance(1 / 60))
    seen.add(level())
  }
  expect(seen.size).toBeGreaterThan(6)
  expect(seen.size).toBeLessThan(13)
  // The reduction is negative in the node but shown without its sign.
  expect(text('.reduction p')).toBe('4.3 dB')
  await act(async () => {
    player.ops.stopAll()
    await player.advance(0.5)
  })
  expect([level(), text('.reduction p')]).toEqual(['—', '0.0 dB'])
  // Besides emptying the displays, the end of playback must stop the sampling itself.
  expect(player.engine.analysis.stats().sampling).toBe(false)
})

describe('windows', () => {
  const screen = { width: 1440, height: 900 }

  test('open one beside the other, may hang over the edges, and come back when the window shrinks', () => {
    const { first, dragged, settled } = effectWindowBounds(1)
    // Centred, the window would lie at 260 and 95; index 1 moves it 24 further both ways, so it
    // doesn't cover the one before.
    expect(first({ width: 920, height: 710 }, screen)).toEqual({ x: 284, y: 119 })
    const box = { width: 920, height: 710 }
    // Dragged far left, 120 of its 920 pixels stay in view; the top never goes above 0, which
    // keeps the header within reach.
    expect(dragged({ x: -2000, y: -50, ...box }, screen)).toEqual({ x: -800, y: 0 })
    // The same 120 pixels remain at the right, 1440 - 1320, and 36 at the bottom, 900 - 864.
    expect(dragged({ x: 2000, y: 2000, ...box }, screen)).toEqual({ x: 1320, y: 864 })
    // A width of 1040 leaves 120 beside the window, less a margin of 12 makes 108.
    expect(settled({ x: 500, y: 880, ...box }, { width: 1040, height: 700 })).toEqual({ x: 108, y: 656 })
    // The window is wider than the screen here, so x falls back to the margin of 12, while a y
    // that fits is kept.
    expect(settled({ x: 500, y: 10, ...box }, { width: 800, height: 700 })).toEqual({ x: 12, y: 10 })
  })

  test('the one that was touched, opened or asked for last lies above', async () => {
    for (const id of ['eq', 'tube'] as const) await open(id)
    const uppermost = () => {
      const windows = [...document.querySelectorAll<HTMLElement>('.pro-floating-window')]
      // Highest z-index first; the plus signs turn the style strings into numbers, as text would
      // put 9 above 10.
      return windows.sort((one, other) => +other.style.zIndex - +one.style.zIndex)[0]?.ariaLabel
    }
    expect(uppermost()).toBe('电子管染色效果器窗口')
    await send(named('均衡器效果器窗口').firstElementChild!, new MouseEvent('pointerdown', { bubbles: true }))
    expect(uppermost()).toBe('均衡器效果器窗口')
    // Opening an effect that is already open raises its window again.
    await open('tube')
    expect(uppermost()).toBe('电子管染色效果器窗口')
    await open('eq')
    expect(uppermost()).toBe('均衡器效果器窗口')
  })

  test('a window that can’t be pulled out stays, and says so', async () => {
    await open('spectrum')
    // A null from window.open is what a browser gives when it blocks the new window.
    vi.stubGlobal('open', () => null)
    await act(async () => document.querySelector<HTMLElement>('.pro-floating-window header .button')!.click())
    expect(text('.pro-floating-window [role=alert]')).toBe('无法打开独立效果器窗口')
    await click('关闭频谱窗口')
    // Closing the window takes it off the list of open effects but leaves the spectrum itself
    // enabled.
    expect([player.effects.openEffects.get(), fx().spectrum.enabled]).toEqual([[], true])
  })
})
