import { expect, test } from 'vitest'
import { DEFAULT_OUTPUT_FX, normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'
import { setEffectEnabled } from './rack/registry'

const LIBRARY = testLibrary([testShow([{ name: 'song' }])])
const stored = normalizeOutputFx({ enabled: true, eq: { low: 6 } })

/** The program with a desktop half that keeps the effects. */
async function withSettings(get: () => OutputFx) {
  const written: OutputFx[] = []
  let full = false
  const desktop = createTestDesktop(LIBRARY, {
    'ombrixProSettings.get': (key) => (key === 'outputFx' ? get() : null),
    'ombrixProSettings.set': (_key, value) => {
      if (full) throw new Error('disk full')
      written.push(value as OutputFx)
      return { ok: true }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  const fillDisk = () => {
    full = true
  }
  return { player, written, fillDisk }
}

test('the effects of yesterday sound today, and each edit builds on what is in force at its moment', async () => {
  const { player, written, fillDisk } = await withSettings(() => stored)
  const { outputFx, changeOutputFx } = player.effects
  expect(outputFx.get()).toEqual(stored)
  const filters = () => player.audio.contexts[0]!.nodes.filter((node) => 'Q' in node).length
  await player.open('song')
  expect(filters()).toBeGreaterThanOrEqual(4)

  changeOutputFx((fx) => setEffectEnabled(fx, 'compressor', true))
  changeOutputFx((fx) => ({ ...fx, eq: { ...fx.eq, high: 40 } }))
  expect(outputFx.get()).toMatchObject({ eq: { low: 6, high: 12 }, compressor: { enabled: true } })
  await player.advance(0.5)
  expect(written.at(-1)).toEqual(outputFx.get())

  fillDisk()
  changeOutputFx((fx) => ({ ...fx, enabled: false }))
  await player.advance(0.5)
  expect([outputFx.get().enabled, player.store.get().errorNotice]).toEqual([false, '输出 FX 设置保存失败'])

  player.guards.add({ effects: () => true })
  changeOutputFx(() => stored)
  const told = '多机跟随中，请从主机操作，或先退出跟随。'
  expect([outputFx.get().enabled, player.store.get().infoNotice]).toEqual([false, told])
})

test('what can’t be read leaves the sound as it comes, and is told', async () => {
  const { player } = await withSettings(() => {
    throw new Error('broken')
  })
  expect(player.effects.outputFx.get()).toEqual(DEFAULT_OUTPUT_FX)
  expect(player.store.get().errorNotice).toBe('输出 FX 设置读取失败，已使用旁通默认值')
})

test('a panel opens once, over the window and not behind the function menu', async () => {
  const { effects, ops, store } = await go()
  ops.openProSettings('fx')
  for (const id of ['tube', 'eq', 'tube'] as const) effects.openEffect(id)
  expect([effects.openEffects.get(), store.get().settingsTab]).toEqual([['tube', 'eq'], null])
  effects.closeEffect('tube')
  expect(effects.openEffects.get()).toEqual(['eq'])
})
