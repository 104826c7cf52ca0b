import type { AudioTrack } from '../../src/shared/show/records'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { type AppOptions, PlayerApp } from '../harness/player-app'
import { INPUT_LABEL, OUTPUT_LABELS } from '../harness/sound'
import { tellingSong } from './signal'

const SECONDS = 120

/** The player with cards that tell where they are, and the tab that joins it to other devices. */
export async function openDesk(
  cards: readonly ({ name: string } & Partial<AudioTrack>)[],
  options: AppOptions = { sound: { oneClock: true } },
): Promise<PlayerApp> {
  const app = await PlayerApp.prepare(options)
  const music = new StoredMusic(app.folder)
  const mediaId = await music.add('telling', tellingSong(SECONDS))
  await music.writeIndex()
  const tracks = cards.map(({ name, ...fields }, slot) =>
    musicCard(name, { duration: SECONDS, mediaId, slot, ...fields }),
  )
  const categories = [{ id: 'category', name: 'Show', color: '#11a99a' }]
  await writeLibrary(app.folder, [{ id: 'show', name: 'Show', categories, tracks }])
  await writePreferences(app.folder, { locale: 'en', doubleClickPlay: true })
  await app.open()
  await app.page.locator(`[data-track-id="${cards[0]!.name}"]:not(.checking)`).waitFor()
  return app
}

export async function openTab({ page }: PlayerApp): Promise<void> {
  await page.click('.panel-foot .place')
  await page.click('.settings-nav .place:has-text("LTC / MTC")')
  const master = page.getByRole('switch', { name: 'Timecode master switch' })
  if ((await master.getAttribute('aria-checked')) !== 'true') await master.click()
}

export const closeTab = ({ page }: PlayerApp) => page.keyboard.press('Escape')

/** The programme gets the hall by name: the system's own output is both pairs at once. */
async function chooseHall({ page }: PlayerApp): Promise<void> {
  await page.getByRole('button', { name: 'Audio output' }).click()
  await page.getByRole('option', { name: OUTPUT_LABELS.main }).click()
}

/** LTC gets the line beside the hall. */
export async function sendLtc(app: PlayerApp): Promise<void> {
  const { page } = app
  await chooseHall(app)
  await openTab(app)
  await app.click('Output · Drive external devices')
  await page.getByLabel('Timecode output format').selectOption('ltc')
  await page.getByLabel('LTC output device').selectOption({ label: OUTPUT_LABELS.monitor })
  await page.getByLabel('LTC output channel').fill('1')
  await page.getByText('I confirm this device').click()
  await app.click('Enable output')
}

/** The selected card follows what the line brings in. */
export async function chaseLtc(app: PlayerApp, card: string): Promise<void> {
  await chooseHall(app)
  await app.page.locator(`[data-track-id="${card}"]`).click()
  await openTab(app)
  await app.page.getByLabel('Timecode source').selectOption('ltc')
  await app.page.getByLabel('LTC audio input device').selectOption({ label: INPUT_LABEL })
  await app.click('Start chase')
  await app.sees('Stop chase')
  await closeTab(app)
}
