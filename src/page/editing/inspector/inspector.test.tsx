// @vitest-environment jsdom
import { act, Profiler } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { PlayerProvider } from '../../player/use-player'
import { InspectorPanel } from '../../shell/side-panels'
import { go, type TestCard, type TestPlayer } from '../../testing/player'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: Root
let renders: number
beforeEach(() => {
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
  renders = 0
})
afterEach(() => act(() => root.unmount()))

async function open(...cards: TestCard[]): Promise<TestPlayer> {
  const player = await go({ cards })
  const drawn = () => {
    renders += 1
  }
  act(() =>
    root.render(
      <PlayerProvider player={player}>
        <Profiler id="inspector" onRender={drawn}>
          <InspectorPanel />
        </Profiler>
      </PlayerProvider>,
    ),
  )
  return player
}

const frame = (player: TestPlayer) => act(() => player.advance(0.1))
const control = (name: string) => document.querySelector<HTMLInputElement>(`[aria-label="${name}"]`)!
const value = (name: string) => control(name).parentElement!.querySelector('.value')!.textContent
function slide(name: string, to: number): void {
  const slider = control(name)
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(slider, `${to}`)
  act(() => void slider.dispatchEvent(new Event('input', { bubbles: true })))
}

it('is not drawn while cards play, whatever is found out about others', async () => {
  const player = await open({ name: 'a' }, { name: 'b' })
  player.select('a')
  await act(() => player.open('a'))
  await frame(player)
  const before = renders
  player.ops.patchTrack('b', { waveform: [1] })
  await act(() => player.advance(5))
  expect([renders - before, player.heard()]).toEqual([0, { a: 1 }])
})

it('says of a broken file that there is no waveform, and not that one comes', async () => {
  const player = await open({ name: 'a' })
  player.select('a')
  player.ops.patchTrack('a', { status: 'error', waveform: undefined, waveformDetail: undefined })
  await frame(player)
  expect(document.querySelector('.range-values')?.textContent).toContain('暂无波形预览')
})

it('shows where the selected cards differ, and changes all of them', async () => {
  const player = await open(
    { name: 'a', fadeIn: 1.5, loop: true },
    { name: 'b', fadeIn: 2, loop: false, volumeRatio: 100 },
    { name: 'c', fadeIn: 7 },
  )
  player.select('a', 'b')
  await frame(player)
  const loop = () => control('循环播放').getAttribute('aria-checked')
  expect([control('淡入时间').value, value('淡入时间'), value('选中歌曲音量比例'), loop()]).toEqual([
    '1.5',
    '多值',
    '100%',
    'mixed',
  ])
  slide('淡入时间', 3)
  act(() => control('循环播放').click())
  await frame(player)
  expect([value('淡入时间'), loop()]).toEqual(['3.0 秒', 'true'])
  expect(['a', 'b', 'c'].map((name) => player.card(name).fadeIn)).toEqual([3, 3, 7])
  act(() => control('循环播放').click())
  expect(['a', 'b'].map((name) => player.card(name).loop)).toEqual([false, false])
})

it('under the show lock only playing and the sizes of texts are left', async () => {
  const player = await open({ name: 'a' })
  player.select('a')
  await act(() => player.ops.toggleShowLock())
  await frame(player)
  const usable = [...document.querySelectorAll<HTMLButtonElement>('button, input')].filter(
    (one) => !one.disabled,
  )
  const names = usable.map((one) => one.getAttribute('aria-label') ?? one.textContent?.trim())
  expect(names).toEqual(['名字字号', '标签字号', expect.stringContaining('立即播放')])
})
