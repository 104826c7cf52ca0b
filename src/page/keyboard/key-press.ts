import {
  chordsFromEvent,
  type ShortcutAction,
  type ShortcutChord,
  type ShortcutMap,
  shortcutActionForEvent,
} from '#shared/keyboard/shortcuts'
import { byClass, byMark, CLASS, MARK } from '../marks'
import { pageBlocks } from './page-blocks'
import { playbackTargetForEvent } from './playback-focus'
import { asElement, isPlaybackSettingsBackground, isTextEntryTarget } from './playback-surface'

export const EDITABLE =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="textbox"]'

const ARROWS = new Set(['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'])

/** Works out a value when it is first asked for: most keys are decided by the first few questions. */
function lazy<Value>(compute: () => Value): () => Value {
  let known: { value: Value } | null = null
  return () => {
    known ??= { value: compute() }
    return known.value
  }
}

/** What is to be known about one key press: where it goes, and what it means. */
export class KeyPressFacts {
  readonly blocks: ReturnType<typeof pageBlocks>
  readonly isSpace: boolean
  readonly isArrow: boolean
  /** An input method is at work. */
  readonly composing: boolean

  constructor(
    readonly event: KeyboardEvent,
    readonly page: Document,
    readonly shortcuts: ShortcutMap,
    /** A field that lost the focus when the key was already on its way to it. */
    private readonly left: Element | null = null,
  ) {
    this.blocks = pageBlocks(page)
    this.isSpace = event.code === 'Space' || event.key === ' '
    this.isArrow = ARROWS.has(event.key)
    this.composing = event.isComposing || event.keyCode === 229
  }

  #target = lazy(() => {
    const target = asElement(playbackTargetForEvent(this.event, this.page))
    return target !== null && target === this.left ? this.page.activeElement : target
  })
  #typing = lazy(() => isTextEntryTarget(this.target))
  #action = lazy(() => shortcutActionForEvent(this.event, this.shortcuts))
  #settings = lazy(() => isPlaybackSettingsBackground(this.target, this.page))
  #slider = lazy(
    () => this.inside('[role="slider"], [role="separator"]') ?? this.inside('input[type="range" i]'),
  )

  get key(): string {
    return this.event.key
  }

  get target(): Element | null {
    return this.#target()
  }

  /** The nearest such element around the target. */
  inside(selector: string): Element | null {
    return this.target?.closest(selector) ?? null
  }

  get typing(): boolean {
    return this.#typing()
  }

  get action(): ShortcutAction | undefined {
    return this.#action()
  }

  get chords(): readonly ShortcutChord[] {
    return chordsFromEvent(this.event)
  }

  /** The function menu is open, and the key goes to none of its controls. */
  get onSettingsBackground(): boolean {
    return this.#settings()
  }

  get inInspector(): boolean {
    return this.inside(byClass(CLASS.inspector)) !== null
  }

  /** A slider or divider that moves by keys. */
  get slider(): Element | null {
    return this.#slider()
  }

  /** The key belongs to what is typed, or to a region whose controls own plain keys. */
  get ownedByTarget(): boolean {
    if (this.typing) return true
    if (!this.inside(byMark(MARK.keyExempt)) || this.slider) return false
    return this.action !== 'toggle' && !(this.action === 'stop' && this.inInspector)
  }
}
