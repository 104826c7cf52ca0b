import type { MonitorReply } from '#shared/remote/records'
import { SyncClock } from '../common/monitor-math'
import { Polling } from '../common/polling'
import { RefusedRequest, request } from '../common/request'
import { mergeFrame } from './frame'
import type { DisplayPage } from './page'

const LIMIT_MS = 2500
const EVERY_MS = { monitor: 125, lyrics: 125, assistant: 500 }
const SHORTEST_PAUSE_MS = 30

export interface Polls {
  refresh(): Promise<void>
  stamp: SyncClock['stamp']
  /** The age of the newest frame by now, in milliseconds. */
  readonly frameAge: number
}

/** Asks the computer for the display, while somebody can see it. */
export function createPolls(page: DisplayPage, token: string): Polls {
  const clock = new SyncClock()
  const polling = new Polling({ ask, delay })
  let started = 0

  function delay(): number {
    return Math.max(SHORTEST_PAUSE_MS, started + EVERY_MS[page.shown] - performance.now())
  }

  async function ask(signal: AbortSignal): Promise<void> {
    if (page.view.isRefused || document.hidden) return polling.stop()
    started = performance.now()
    const { frame, assistant } = page.view
    const held = new URLSearchParams({
      ...(frame && { programRevision: frame.programsRevision, lyricsRevision: frame.lyricsRevision }),
      ...(assistant.revision && { stageRevision: assistant.revision }),
    })
    try {
      const reply = await request<MonitorReply>(`api/monitor?${held}`, token, { limitMs: LIMIT_MS, signal })
      const end = performance.now()
      if (!clock.observe(reply.serverNow, started, end)) throw new Error('The answer tells no time')
      take(reply, end - started)
    } catch (error) {
      const isRefused = error instanceof RefusedRequest && error.status === 401
      lose(isRefused)
      if (isRefused) polling.stop()
    }
  }

  function take(reply: MonitorReply, roundTrip: number): void {
    const { assistant, frame } = page.view
    const { stageAssistant, stageAssistantRevision } = reply
    page.set({
      frame: mergeFrame(frame, reply),
      isAvailable: reply.available === true,
      canSendNotice: reply.canSendNotice === true,
      roundTrip,
      assistant: {
        ...assistant,
        isSupported: reply.stageAssistantSupported === true,
        isAvailable: reply.stageAssistantAvailable === true,
        answeredAt: performance.now(),
        ...(stageAssistant &&
          stageAssistantRevision && { state: stageAssistant, revision: stageAssistantRevision }),
      },
    })
  }

  function lose(isRefused = false): void {
    const { assistant, canSendNotice } = page.view
    page.set({
      isAvailable: false,
      assistant: { ...assistant, isAvailable: false },
      isRefused,
      canSendNotice: canSendNotice && !isRefused,
    })
  }

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) {
      // What the page knew of the clocks is from before it slept.
      clock.reset()
      return polling.restart()
    }
    polling.stop()
    lose(page.view.isRefused)
  })
  window.addEventListener('pagehide', () => polling.stop())
  window.addEventListener('pageshow', (event) => {
    if (event.persisted) polling.restart()
  })

  return {
    refresh: () => polling.refresh(),
    stamp: (command) => clock.stamp(command),
    get frameAge() {
      const { frame } = page.view
      return frame ? Math.max(0, clock.now(performance.now()) - frame.capturedAt) : 0
    },
  }
}
