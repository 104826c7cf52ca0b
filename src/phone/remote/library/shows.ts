import { fillOptions, find, setAttribute } from '../../common/dom'
import { defaultName } from '../../text/translate'
import type { Commands } from '../commands'
import { enable } from '../controls'
import type { RemotePage } from '../page'

const LOCKED = '演出锁已开启，解锁后才能切换演出项目'

/** The list of shows. A choice changes what the computer lists, and never what it plays. */
export function createShowPicker(page: RemotePage, commands: Commands): void {
  const list = find<HTMLSelectElement>('#project')
  /** The list says what was asked for until the computer has told what came of it. */
  let wanted: string | null = null

  list.addEventListener('change', async () => {
    wanted = list.value
    await commands.send({ type: 'project', projectId: wanted })
    wanted = null
    paint()
  })

  // A phone shows no tooltips: a tap on the locked list, which goes through to what lies behind, is told the reason.
  find('#tools').addEventListener('click', ({ clientX, clientY }) => {
    const { left, right, top, bottom } = list.getBoundingClientRect()
    const isOnList = clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
    if (isOnList && page.view.state?.showLocked) page.set({ message: { text: LOCKED, isError: true } })
  })

  function paint(): void {
    const { t, view } = page
    const { state } = view
    const only = state?.projectId
      ? [{ id: state.projectId, name: state.projectName, trackCount: state.tracks.length }]
      : []
    const shows = state?.projects.length ? state.projects : only
    const entries = shows.map(({ id, name, trackCount }) => ({
      value: id,
      text: `${defaultName(name, t)} · ${t('{0} 首', trackCount)}`,
    }))
    const waiting = [{ value: '', text: t('等待电脑播放器') }]
    fillOptions(list, state ? entries : waiting, wanted ?? state?.projectId ?? '')
    const isLocked = state?.showLocked === true
    setAttribute(list, 'title', t(isLocked ? LOCKED : '切换演出只更换曲目列表，不会停止当前播放'))
    enable(list, page, !isLocked && (state?.projects.length ?? 0) > 0)
  }
  page.draw(paint)
}
