/*
 * Builds the display page and connects its parts. The key from the link comes first, since the
 * page record starts as refused without one and the polls need both. The parts then share that
 * record: polls and user choices change it, and the painters read it at each painting. The first
 * poll is asked for last, when all of them are in place.
 */
import './display.css'
import type { RemoteAction } from '#shared/remote/records'
import { EDITION, PROGRAM_NAME } from '#shared/text/product'
import { find } from '../common/dom'
import { create as createComposer } from '../common/notices/notices'
import { request } from '../common/request'
import { takeToken } from '../common/token'
import { createAssistant } from './assistant/assistant'
import { createClockFit } from './fit'
import { createFullScreen } from './full-screen'
import { createPage } from './page'
import { clockPainter } from './paint/clocks'
import { startPainting } from './paint/loop'
import { lyricsPainter } from './paint/lyrics'
import { meterPainter } from './paint/meters'
import { noticePainter } from './paint/notices'
import { spectrumPainter } from './paint/spectrum'
import { statusPainter } from './paint/status'
import { waveformPainter } from './paint/waveform'
import { createPolls } from './polls'
import { createProgramme } from './programme'
import { createScale } from './scale'
import { createSettings } from './settings'
import { createShell } from './shell'
import { followViewport } from './viewport'

const NOTICE_LIMIT_MS = 10_000

/**
 * No key of an earlier visit is offered here, so the link itself has to name one.
 */
const token = takeToken()
const page = createPage(token === '')
const polls = createPolls(page, token)

createShell(page, `${PROGRAM_NAME.toUpperCase()} ${EDITION}`)
const fit = createClockFit(page)
const programme = createProgramme(page)
createSettings(page)
createScale(page)
const fullScreen = createFullScreen(page)
const assistant = createAssistant(page, polls, token)
// Both depend on the room the page has. Asking for a fit several times before the next animation
// frame still measures once.
followViewport(page, () => {
  programme.place()
  fit.schedule()
})

const composer = createComposer({
  button: find<HTMLButtonElement>('#notice-button'),
  // Passed as a function because the language can change later, with a preference or with the
  // locale of a frame.
  language: () => page.language,
  async request(action: RemoteAction) {
    // Awaited, so that a failure reaches the composer; the refresh after it is then skipped.
    await request('api/action', token, { body: polls.stamp(action), limitMs: NOTICE_LIMIT_MS })
    void polls.refresh()
  },
  // The page has one overlay at a time, so opening the composer takes the place of the settings or
  // any other.
  opened: (isOpen) => page.set({ overlay: isOpen ? 'notice' : null }),
  // Notices and cue confirmations share one name: changing it here changes it for the assistant
  // too.
  senderName: () => page.view.preferences.assistantName,
  onSenderNameChange: (assistantName) => page.prefer({ assistantName }),
})

// They run in this order at each painting, all with the same moment.
startPainting(page, polls, [
  clockPainter(page, fit),
  statusPainter(page, () => fullScreen.note),
  waveformPainter(page),
  spectrumPainter(page),
  meterPainter(page),
  noticePainter(page, composer),
  lyricsPainter(page),
  assistant,
])
void polls.refresh()
