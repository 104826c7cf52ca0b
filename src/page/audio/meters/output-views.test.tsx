// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { TestAnalyser } from '../../testing/audio-graph'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { ProStereoMeter } from './pro-stereo-meter'
import { attachSpectrum } from './spectrum-drawing'
import { layOutSpectrum } from './spectrum-layout'

/**
 * At this width the plot runs from x = 40 to x = 440, the figures the tests below rely on.
 */
const layOut = (patch: object) =>
  layOutSpectrum({
    ...{ width: 453, height: 243, sampleRate: 48000, bands: 192, compact: false, scale: 1 },
    ...patch,
  })

test('the axes of the spectrum end with what the output can carry', () => {
  const labels = (patch: object) => layOut(patch).labels.map(({ text, x }) => `${text}@${Math.round(x)}`)
  const levels = ['0', '-24', '-48', '-72', '-96'].map((text) => `${text}@35`)
  // Frequencies are spaced by logarithm: 100 Hz lies log10(5) / 3 of the way from 20 Hz to 20 kHz,
  // so 40 + 400 × 0.233 ≈ 133.
  expect(labels({})).toEqual([...levels, '20@40', '100@133', '1k@267', '10k@400', '20k@440'])
  // An output at 32000 Hz carries nothing above 16 kHz, so the 20k label goes and the others
  // spread over the same width.
  expect(labels({ sampleRate: 32000 }).slice(5)).toEqual(['20@40', '100@137', '1k@275', '10k@413'])
  expect(labels({ compact: true, scale: 1.5, width: 468 }).slice(5)).toEqual(['100@139', '1k@274', '10k@408'])
  const { bars, barWidth, crest } = layOut({})
  // The crest line runs through the middle of the bars, half a bar to the right of their left
  // edges.
  expect(crest[0]! - bars[0]!).toBeCloseTo(barWidth / 2)
  expect(bars[191]! + barWidth).toBeLessThan(440)
})

test('a spectrum reads the sound only while it shows some, and says why it shows none', async () => {
  const said: string[] = []
  const none = () => {}
  // Stands in for a canvas context: it records drawn text, returns properties that were set, and
  // answers any other name with a function whose result can pass for a gradient.
  const drawing = new Proxy({} as Record<string, unknown>, {
    get: (held, name: string) => {
      if (name === 'fillText') return (text: string) => said.push(text)
      return held[name] ?? (() => ({ addColorStop: none }))
    },
  })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(drawing as never)
  // jsdom does no layout and would report a size of zero.
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(400)
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(200)
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = none
      disconnect = none
    },
  )
  vi.stubGlobal('matchMedia', () => ({ addEventListener: none, removeEventListener: none }))
  Object.assign(document, { fonts: new EventTarget() })
  const { engine, open } = await go({ cards: [{ name: 'song' }] })
  await open('song')
  const shown = (active: boolean, enabled: boolean) => {
    const stop = attachSpectrum(document.createElement('div'), {
      analysis: engine.analysis,
      compact: true,
      active,
      enabled,
    })
    // Has to be read before `stop`, which ends the subscription and the sampling with it.
    const { sampling } = engine.analysis.stats()
    stop()
    return [said.at(-1), sampling]
  }
  expect(shown(true, false)).toEqual(['频谱已旁通 · 音频继续输出', false])
  expect(shown(false, true)).toEqual(['等待音频输出', false])
  // Only the sampling is compared here, because `said` is shared by all three runs and its last
  // entry could be an earlier message.
  expect(shown(true, true)[1]).toBe(true)
  expect(engine.analysis.stats()).toMatchObject({ subscribers: 0, sampling: false })
  // The spies sit on shared prototypes and would otherwise reach the next test.
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('the rail shows peaks on one scale with all meters, and its lamps outlive the sound', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  const page = createPage(player)
  const draw = (active: boolean) => page.draw(<ProStereoMeter engine={player.engine} active={active} />)
  await draw(true)
  const lane = () => {
    const element = document.querySelector<HTMLElement>('.lane')!
    const track = element.querySelector('.track')!
    return [
      element.dataset.clipping,
      element.querySelector('output')!.textContent,
      element.querySelector<HTMLElement>('.fill')!.style.clipPath,
      track.getAttribute('aria-valuetext'),
    ]
  }
  expect(lane()).toEqual(['false', '—', 'inset(100% 0 0)', '未接入'])
  await player.open('song')
  const analysers = player.audio.contexts[0]!.nodes.filter((node) => node instanceof TestAnalyser)
  // 10^(3/20) ≈ 1.413 is 3 dB over full scale. The scale puts that at 0.925, which leaves 7.5% to
  // clip from the top.
  for (const analyser of analysers) analyser.samples = () => 10 ** (3 / 20)
  await player.advance(0.1)
  expect(lane()).toEqual(['true', '+3.0', 'inset(7.5% 0 0)', '3.0 dBFS'])
  await draw(false)
  // The levels go blank with `active`, but the overload deadline is still ahead, so the lane keeps
  // its clipping mark.
  expect(lane()).toEqual(['true', '—', 'inset(100% 0 0)', '未接入'])
  await page.end()
  expect(player.engine.analysis.stats()).toMatchObject({ meterSubscribers: 0, sampling: false })
})
