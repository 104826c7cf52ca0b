import { find, setAttribute, setFlag, setText } from '../../common/dom'
import { kept } from '../../common/storage'
import type { Mode, RemotePage } from '../page'

const VIEW_KEY = 'ombrix-remote-view'
const SIZE_KEY = 'ombrix-remote-list-size'
const SIZES = ['compact', 'standard', 'comfortable', 'expanded'] as const
/** A screen so low has no room for prompter and tools at once. */
const LOW_SCREEN = 650

/** How the library is shown: as a list or as cards, how close its rows stand, and whether its tools are there. */
export function createTools(page: RemotePage): void {
  const tools = find('#tools')
  const fold = find('#fold-tools')
  const sizes = find<HTMLSelectElement>('#list-size')
  const views = Array.from(document.querySelectorAll<HTMLButtonElement>('[data-view]'))
  let isGrid = kept.read(VIEW_KEY) === 'grid'
  let size = SIZES.find((one) => one === kept.read(SIZE_KEY)) ?? 'standard'
  let isFolded = false
  let mode: Mode | null = null
  let isLow = false

  /** Where room is short, the tools make place when the prompter comes or the screen shrinks, and never again. */
  function makeRoom(): void {
    const wasLow = isLow
    isLow = page.view.mode === 'prompt' && innerHeight <= LOW_SCREEN
    if (isLow && (!wasLow || page.view.mode !== mode)) isFolded = true
    mode = page.view.mode
  }

  function paint(): void {
    const isControl = page.view.mode === 'control'
    const showsGrid = isGrid && isControl
    tools.hidden = isFolded
    sizes.hidden = !isControl || showsGrid || isFolded
    sizes.value = size
    setText(fold, isFolded ? '⌄' : '⌃')
    setAttribute(fold, 'aria-label', page.t(isFolded ? '展开工具' : '收起工具'))
    setAttribute(fold, 'aria-expanded', !isFolded)
    for (const view of views) setAttribute(view, 'aria-pressed', (view.dataset.view === 'grid') === isGrid)
    setFlag(find('#tracks'), 'view', showsGrid ? 'grid' : 'list')
    setFlag(find('#tracks'), 'size', isControl ? size : 'prompt')
    setText(
      find('#library-note'),
      page.t(isControl ? '点曲目选中，再点播放。手机不输出音频。' : '双击曲目即可播放'),
    )
  }

  fold.addEventListener('click', () => {
    isFolded = !isFolded
    paint()
  })
  sizes.addEventListener('change', () => {
    size = sizes.value as (typeof SIZES)[number]
    kept.write(SIZE_KEY, size)
    paint()
  })
  for (const view of views) {
    view.addEventListener('click', () => {
      isGrid = view.dataset.view === 'grid'
      kept.write(VIEW_KEY, isGrid ? 'grid' : 'list')
      paint()
    })
  }
  const fit = () => {
    makeRoom()
    paint()
  }
  window.addEventListener('resize', fit)
  page.draw(fit)
}
