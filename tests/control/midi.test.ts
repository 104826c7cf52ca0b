import { afterAll, beforeAll, expect, test } from 'vitest'
import { MIDI_ACTIONS, type MidiAction } from '../../src/shared/control/actions'
import { prepareShow } from '../harness/library'
import { MidiPorts } from '../harness/midi'
import { PlayerApp } from '../harness/player-app'

const DESK = 'Desk'
/** Notes for the buttons, a 14-bit fader for the volume, an endless knob for the list. */
const control = (at: number, value: number) =>
  MIDI_ACTIONS[at]!.action === 'volume'
    ? [0xe0, 0, value]
    : at === 12
      ? [0xb0, 9, value]
      : [0x90, 40 + at, value]

let app: PlayerApp
let ports: MidiPorts
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  const tones = [300, 500, 800, ...Array.from({ length: 30 }, () => 400)]
  await prepareShow(
    app.folder,
    tones.map((hertz, at) => ({ name: `song ${at + 1}`, hertz, seconds: 60 })),
  )
  await app.open()
  await app.sees('song 3')
  ports = await MidiPorts.plugInto(app.page, 'Midi Through Port-0', DESK)
})
afterAll(() => app?.end())

const send = (action: MidiAction, ...values: number[]) => {
  const at = MIDI_ACTIONS.findIndex((row) => row.action === action)
  return ports.send(DESK, ...values.map((value) => control(at, value)))
}
const push = (action: MidiAction) => send(action, 100, 0)
const openMidi = async () => {
  await app.page.click('.panel-foot .place')
  await app.page.click('.settings-nav .place:has-text("MIDI")')
}
const bindings = () => app.page.locator('.midi-binding .figure').allTextContents()

test('thirteen controls are learned by touching them, and steer a show while devices come and go', async () => {
  const { page } = app
  await openMidi()
  await app.click('开启 MIDI 控制')
  for (const [at, row] of (await page.locator('.midi-binding').all()).entries()) {
    await row.locator('button').first().click()
    await ports.send(DESK, control(at, 100))
    // A button is let go; the fader would go down with it.
    if (at < 11) await ports.send(DESK, control(at, 0))
  }
  expect(await bindings()).toHaveLength(13)
  await page.click('.settings > header button')

  await page.locator('[data-track-id="song 1"]').click()
  await push('play')
  await app.hears(300)
  await ports.plug('Keyboard')
  // Its cable is out for a moment, and the keyboard has its place meanwhile.
  await ports.unplug(DESK)
  await ports.plug(DESK)
  await push('next')
  await app.hears(500)
  await ports.unplug('Midi Through Port-0')
  await push('selectNext')
  await page.locator('.track-card.selected[data-track-id="song 3"]').waitFor()
  await send('volume', 64)
  await expect.poll(() => page.locator('.master-volume').textContent()).toContain('50')
  const list = page.locator('.track-card').first()
  const before = (await list.boundingBox())!.y
  await send('scrollList', 3)
  await expect.poll(async () => (await list.boundingBox())?.y ?? -9999).toBeLessThan(before - 50)
  await push('toggle')
  await app.hears(0)
  await push('toggle')
  await app.hears(500)
  await push('stop')
  await app.hears(0)
})

test('a pad takes away the field in which somebody types: his card keeps what he wrote, and the hall hears none of it', async () => {
  const { page } = app
  await app.fire('song 1')
  await app.hears(300)
  await page.getByLabel('标签标记').fill('Over')
  await push('next')
  await page.locator('.track-card.selected[data-track-id="song 2"]').waitFor()
  await page.keyboard.type('ture 1')
  await app.sees('输入框已关闭')
  await app.hears(500)
  await page.locator('[data-track-id="song 1"]').getByText('Over', { exact: true }).waitFor()
  await push('stop')
  await app.hears(0)
})

test('after a restart the controls are known, and rest until they are switched on', async () => {
  await app.quit()
  await app.open()
  await app.sees('song 3')
  ports = await MidiPorts.plugInto(app.page, DESK)
  await openMidi()
  await app.sees('MIDI 控制未开启')
  expect(await bindings()).toHaveLength(13)
  await app.click('开启 MIDI 控制')
  await app.page.click('.settings > header button')
  await app.page.locator('[data-track-id="song 3"]').click()
  await push('play')
  await app.hears(800)
})
