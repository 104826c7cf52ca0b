import type { ActionReply, RemoteAction } from '#shared/remote/records'
import { find, setText } from '../common/dom'
import { activeNotice } from '../common/monitor-math'
import { create, createLocalDisplay, displayText } from '../common/notices/notices'
import type { Computer } from './computer'
import { isConnected, type RemotePage } from './page'
import type { Polls } from './polls'

const LONGEST_TIMER_MS = 2 ** 31 - 1

/** The notice of the show in place of the seek bar, and the dialog that sends one. */
export function createNotices(page: RemotePage, computer: Computer, polls: Polls): void {
  const composer = create({
    button: find<HTMLButtonElement>('#notice-button'),
    language: () => page.language,
    async request(action: RemoteAction): Promise<ActionReply> {
      const reply = await computer.act(action)
      void polls.refresh()
      return reply
    },
    beforeOpen: () => page.set({ volumeSide: null, settingsOpen: false }),
    opened: (writing) => page.set({ writing }),
  })
  const local = createLocalDisplay()
  const boxes = Array.from(document.querySelectorAll<HTMLElement>('.notice'))
  const seek = find('#seek')
  let timer: ReturnType<typeof setTimeout> | undefined
  let shownId = ''

  for (const box of boxes) {
    find('button', box).addEventListener('click', () => {
      local.dismiss(shownId)
      paint()
    })
  }

  function paint(): void {
    const { state } = page.view
    const age = computer.stateAge
    const notice = local.visible(state && activeNotice(state, age))
    shownId = notice?.id ?? ''
    for (const box of boxes) {
      if (notice) setText(find('p', box), displayText(notice))
      box.hidden = notice === null
    }
    seek.hidden = notice !== null
    clearTimeout(timer)
    if (!state || !notice || notice.expiresAt === null) return
    const left = notice.expiresAt - state.sampledAt - age
    timer = setTimeout(paint, Math.min(Math.max(1, left), LONGEST_TIMER_MS))
  }

  page.draw(() => {
    const { state } = page.view
    composer.update({
      canSendNotice: state?.canSendNotice === true,
      online: isConnected(page.view),
      activeNotice: state?.notice ?? null,
    })
    paint()
  })
}
