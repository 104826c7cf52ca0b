// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { AudioImportResult } from '#shared/media/records'
import type { RecordingDevices, RecordingTakeStatus } from '#shared/recording/records'
import type { Answers } from '../bridge/joined'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'

const TAKE: RecordingTakeStatus = {
  id: 'take',
  state: 'ready',
  seconds: 20,
  rate: 48_000,
  channels: 2,
  peak: 0.5,
  waveform: [0.5],
  tail: [],
  device: '',
  retained: false,
}
const OUTPUTS: RecordingDevices = {
  supported: true,
  devices: [{ uid: 'hall', name: 'Hall', isDefault: true }],
  draft: TAKE,
}
const EXCERPT: AudioImportResult = {
  canceled: false,
  files: [
    {
      id: 'f'.repeat(64),
      name: 'excerpt',
      fileName: 'excerpt.wav',
      extension: '.wav',
      mimeType: 'audio/wav',
      size: 1,
      lastModified: 0,
      url: '/media/excerpt',
    },
  ],
  errors: [],
}

/** The real page with an open studio, in which a take of an earlier run waits. */
async function open(answers: Answers = {}) {
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'prepared' }, { name: 'last' }])]), {
    'ombrixDesktop.beginAudioImport': (start) => start,
    'ombrixDesktop.finishAudioImport': () => ({ finished: true, canceled: false, pending: false }),
    'ombrixDesktop.recordAudioImportDiagnostic': () => {},
    'ombrixRecording.devices': () => OUTPUTS,
    'ombrixRecording.exportTake': () => EXCERPT,
    'ombrixRecording.discard': () => null,
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  player.recording.open()
  const studio = player.recording.studio.get()!
  await player.advance(1)
  return { ...player, desktop, studio }
}

test.each([{ selected: ['prepared'] }, { selected: [] }])(
  'a recording that joins the show leaves the selection as it is: $selected',
  async ({ selected }) => {
    const { studio, store, ops, advance } = await open()
    ops.selectManyTracks(selected)
    const saving = studio.save({ projectId: 'show', categoryId: 'category' })
    await advance(5)
    await saving
    expect(store.get().projects[0]!.tracks.map(({ title }) => title)).toEqual(['prepared', 'last', 'excerpt'])
    expect(store.get().selection.ids).toEqual(selected)
  },
)

test('outputs that come later than the studio are found by themselves', async () => {
  const none = () => ({ ...OUTPUTS, devices: [], draft: null })
  const { studio, desktop, advance } = await open({ 'ombrixRecording.devices': none })
  await advance(5)
  desktop.answer({ 'ombrixRecording.devices': () => ({ ...OUTPUTS, draft: null }) })
  await advance(5)
  expect(studio.state.get()).toMatchObject({ loading: false, devices: OUTPUTS.devices })
})

test('outputs that could not be read at first are there for the next recording', async () => {
  const late = () => ({ ...OUTPUTS, supported: false, devices: [] })
  const { studio, desktop, advance } = await open({ 'ombrixRecording.devices': late })
  desktop.answer({ 'ombrixRecording.devices': () => ({ ...OUTPUTS, draft: null }) })
  studio.discard()
  studio.discard()
  await advance(1)
  expect(studio.state.get()).toMatchObject({
    take: null,
    supported: true,
    devices: OUTPUTS.devices,
    loading: false,
  })
})
