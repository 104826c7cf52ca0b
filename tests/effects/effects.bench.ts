import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compare } from '../harness/bench'
import { EngineApp } from '../harness/engine-app'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: EngineApp
beforeAll(async () => {
  app = await EngineApp.open()
  await app.run(async (page) => {
    await page.load('noise', { hertz: 440, seconds: 600, level: 0.1 })
    await page.start('noise')
  })
})
afterAll(() => app?.end())

/** The system counts in hundredths of a second for each process of the browser, and a drawing takes few of them. */
const SECONDS = 20

/** Processor time in milliseconds that a drawing takes beside the music. */
async function costOf(what: 'spectrum' | 'ground' | 'nothing'): Promise<number> {
  await app.run((page, what) => page.draw(what), what)
  await sleep(500)
  const before = await app.processorSeconds()
  await sleep(SECONDS * 1000)
  return ((await app.processorSeconds()) - before) * 1000
}

compare({
  name: 'an open spectrum, beside a bare canvas that is filled as often',
  // Its curve takes about 1.3 times the bare ground, which a slow machine's drawing blurs a little.
  atMost: 1.5,
  rounds: 3,
  warmUp: false,
  ours: async () => (await costOf('spectrum')) - (await costOf('nothing')),
  yardstick: async () => (await costOf('ground')) - (await costOf('nothing')),
})

// A busy machine drops sound now and then, whoever plays it.
test('a band is dragged while five cards play, and nothing is missing', { retry: 4 }, async () => {
  const player = await PlayerApp.prepare({ sound: true })
  try {
    const cards = [200, 300, 400, 500, 600].map((hertz) => ({
      name: `${hertz}`,
      hertz,
      seconds: 60,
      solo: false,
    }))
    await prepareShow(player.folder, cards)
    await player.open()
    for (const { name } of cards) await player.fire(name)
    await player.click('输出 FX')
    await player.page.getByRole('button', { name: '打开均衡器' }).click()
    await player.page.getByRole('button', { name: '启用均衡器和输出 FX 总线' }).click()
    const node = (await player.page.getByRole('button', { name: '低中频图形控制' }).boundingBox())!
    const recording = player.heard('main', 5)
    const { mouse } = player.page
    await mouse.move(node.x + node.width / 2, node.y + node.height / 2)
    await mouse.down()
    for (let step = 0; step < 240; step += 1) {
      await mouse.move(node.x + 80 * Math.sin(step / 9), node.y + 40 * Math.cos(step / 7))
      await sleep(8)
    }
    await mouse.up()
    const heard = await recording
    const silent = Array.from({ length: 480 }, (_, at) =>
      heard.level(0.1 + at / 100, 0.11 + at / 100),
    ).filter((level) => level < -60)
    console.log(`${silent.length} silent hundredths in 5 s while a band is dragged, at most 0`)
    expect(silent).toEqual([])
  } finally {
    await player.end()
  }
})
