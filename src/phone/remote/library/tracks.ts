import type { RemoteTrack } from '#shared/remote/records'
import { fillOptions, find, setAttribute, setFlag, setText } from '../../common/dom'
import { defaultName } from '../../text/translate'
import type { Commands } from '../commands'
import { enable } from '../controls'
import { isConnected, playsNow, type RemotePage } from '../page'
import { type HeldState, showKey } from '../state'
import { takeAnyFinger } from '../transport/any-finger'
import { clock } from '../transport/transport'
import { type CategoryFilter, categoryChoices, listTracks, steadyCard } from './listing'
import { createTrackPress } from './track-press'

/** A card as the list shows it. */
interface Row {
  readonly id: string
  readonly name: string
  readonly duration: string
  readonly category: string
}

/** The cards of the show, with the filters above them. */
export function createTracks(page: RemotePage, commands: Commands): void {
  const list = find('#track-list')
  const scroller = find('#track-scroll')
  const template = find<HTMLTemplateElement>('#track').content
  const search = find<HTMLInputElement>('#search')
  const categories = find<HTMLSelectElement>('#category')
  const clearPlayed = find<HTMLButtonElement>('#clear-played')
  const buttons = new Map<string, HTMLButtonElement>()
  /** What stands on them. */
  const written = new WeakMap<HTMLButtonElement, Row>()
  let filter: CategoryFilter = ''
  let shownShow = ''
  /** What the list was made of: most replies bring none of it. */
  let drawnOf: readonly unknown[] = []
  let drawnKey = ''
  let markedKey = ''

  const press = createTrackPress({
    mode: () => page.view.mode,
    context() {
      const { mode, consoleOpen, settingsOpen, writing, state } = page.view
      const isReady = isConnected(page.view) && !writing && !document.hidden
      return JSON.stringify([
        mode,
        consoleOpen,
        settingsOpen,
        isReady,
        state?.projectId,
        filter,
        search.value,
      ])
    },
    select: (trackId) => void commands.send({ type: 'select', trackId }),
    play: (trackId) => void commands.send({ type: 'play', trackId }),
  })

  const cardAt = (target: EventTarget | null) =>
    (target as Element).closest<HTMLElement>('.track')?.dataset.id
  /** Where the finger came down: the list may have changed under it since. */
  let landed: string | undefined
  list.addEventListener('pointerdown', ({ target }) => {
    landed = cardAt(target)
  })
  list.addEventListener('click', ({ target, detail }) => {
    const isKey = detail === 0
    const id = isKey ? cardAt(target) : landed
    if (id !== undefined) press(id)
  })
  search.addEventListener('input', drawFromTop)
  categories.addEventListener('change', () => {
    filter = categories.value as CategoryFilter
    drawFromTop()
  })
  clearPlayed.addEventListener('click', () => {
    const projectId = page.view.state?.projectId ?? ''
    void commands.send({ type: 'clearPlayed', projectId })
  })

  function drawFromTop(): void {
    scroller.scrollTop = 0
    draw()
  }

  const categoryName = (name: string) => defaultName(name, page.t)

  function drawCategories(state: HeldState): void {
    const choices = categoryChoices(state)
    if (!choices.some((choice) => choice.filter === filter)) filter = ''
    const entries = choices.map(({ filter: value, name, count }) => {
      const text = name === undefined ? page.t(value === '' ? '全部分类' : '未分类') : categoryName(name)
      return { value, text: `${text} (${count})` }
    })
    fillOptions(categories, entries, filter)
  }

  function drawList(state: HeldState): void {
    const tracks = listTracks(state.tracks, filter, search.value)
    const { t } = page
    const total = state.tracks.length
    const count = tracks.length === total ? t('{0} 首', total) : t('{0} / {1} 首', tracks.length, total)
    setText(find('#track-count'), count)

    const names = new Map(state.categories.map(({ id, name }) => [id, categoryName(name)]))
    const rows: Row[] = tracks.map((track) => ({
      id: track.id,
      name: track.name,
      duration: clock(track.duration, track.rate),
      category: names.get(track.categoryId ?? '') ?? t('未分类'),
    }))
    const key = JSON.stringify([rows, total > 0 || search.value !== '' || filter !== '', page.language])
    if (key === drawnKey) return
    drawnKey = key
    markedKey = ''
    const holdStill = keepPlace(rows)
    const before = new Map(buttons)
    buttons.clear()
    for (const row of rows) buttons.set(row.id, before.get(row.id) ?? createButton(row.id))
    for (const child of Array.from(list.children)) {
      if (buttons.get((child as HTMLElement).dataset.id ?? '') !== child) child.remove()
    }
    // A card that stays keeps its button: a finger may be on it, and thousands of new ones take an old phone seconds.
    let next = list.firstElementChild
    for (const row of rows) {
      const button = buttons.get(row.id)!
      write(button, row)
      if (button === next) next = next.nextElementSibling
      else list.insertBefore(button, next)
    }
    if (rows.length === 0) {
      const isFiltered = total > 0 || search.value !== '' || filter !== ''
      const empty = document.createElement('p')
      empty.className = 'empty soft'
      empty.textContent = t(isFiltered ? '没有匹配的曲目' : '请在电脑打开演出并导入曲目')
      list.append(empty)
    }
    holdStill()
  }

  /** What changes on the computer never moves the list under the finger. Who stands at its top sees what comes there. */
  function keepPlace(rows: readonly Row[]): () => void {
    const { scrollTop } = scroller
    const stay = () => {
      scroller.scrollTop = scrollTop
    }
    if (scrollTop === 0) return stay
    const { top } = scroller.getBoundingClientRect()
    const first = Array.from(buttons.values()).findIndex(
      (button) => button.getBoundingClientRect().bottom > top,
    )
    const ids = rows.map(({ id }) => id)
    const steady = first < 0 ? undefined : steadyCard(Array.from(buttons.keys()), ids, first)
    if (steady === undefined) return stay
    const place = () => buttons.get(steady)!.getBoundingClientRect().top
    const before = place()
    return () => {
      stay()
      scroller.scrollTop += place() - before
    }
  }

  function createButton(id: string): HTMLButtonElement {
    const button = find<HTMLButtonElement>('.track', template.cloneNode(true) as DocumentFragment)
    button.dataset.id = id
    takeAnyFinger(button)
    return button
  }

  function write(button: HTMLButtonElement, row: Row): void {
    const old = written.get(button)
    written.set(button, row)
    for (const field of ['name', 'duration', 'category'] as const) {
      if (row[field] !== old?.[field]) find(`.${field}`, button).textContent = row[field]
    }
  }

  function drawMarks(state: HeldState): void {
    const { selectedTrackId, playingTrackId, tracks } = state
    const isPlaying = playsNow(page.view)
    const played = tracks.filter(({ hasPlayed }) => hasPlayed).map(({ id }) => id)
    const key = JSON.stringify([selectedTrackId, isPlaying && playingTrackId, played, page.language])
    if (key === markedKey) return
    markedKey = key
    for (const track of tracks) {
      const button = buttons.get(track.id)
      if (button) mark(button, track, state)
    }
  }

  function mark(button: HTMLButtonElement, track: RemoteTrack, state: HeldState): void {
    const isSelected = track.id === state.selectedTrackId
    const isPlaying = playsNow(page.view) && track.id === state.playingTrackId
    const isPlayed = track.hasPlayed && !isPlaying
    setAttribute(button, 'aria-pressed', isSelected)
    setFlag(button, 'playing', isPlaying)
    setFlag(button, 'played', isPlayed)
    const words = [isSelected && '已选', isPlayed && '已播放'].filter(Boolean).join(' · ')
    setText(find('.status', button), page.t(isPlaying ? '在播' : words))
  }

  function draw(): void {
    const { state } = page.view
    if (!state) return
    if (showKey(state) !== shownShow) {
      shownShow = showKey(state)
      filter = ''
      search.value = ''
      scroller.scrollTop = 0
    }
    const of = [state.tracks, state.categories, filter, search.value, page.language]
    if (of.some((one, at) => one !== drawnOf[at])) {
      drawnOf = of
      drawCategories(state)
      drawList(state)
    }
    drawMarks(state)
  }

  page.draw(() => {
    draw()
    enable(clearPlayed, page, page.view.state?.canClearPlayed === true)
  })
}
