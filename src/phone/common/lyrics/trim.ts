/*
 * Binds a range input to a time shift in milliseconds that is remembered under a storage key. The
 * stored shift is normalized and put into the slider before the first drawing. From then on input
 * events update the value and redraw the readout and spoken label, while a change event stores it.
 * Pointer, key and blur events run apart from this and only set flags on the host.
 */
import { normalizeLyricTrimMs } from '#shared/lyrics/core'
import dictionary from '../../text/lyrics.json'
import { type Language, translator } from '../../text/translate'
import { find, setAttribute, setFlag, setText } from '../dom'
import { kept } from '../storage'

export interface LyricTrim {
  /** How much later than usual this screen shows its lyrics, in milliseconds. */
  readonly value: number
  setLanguage(language: Language): void
}

/**
 * The whole width of the slider, from -3000 to 3000.
 */
const RANGE_MS = 6000

/** The slider that shifts the lyrics of one screen; `host` holds a range and its readout. */
export function bindTrim(host: HTMLElement, storageKey: string): LyricTrim {
  const input = find<HTMLInputElement>('input', host)
  const readout = find('output', host)
  let language: Language = 'zh'
  // The language is looked up through a function, so `setLanguage` needs only to assign it and
  // draw again.
  const t = translator(dictionary, () => language)
  let value = normalizeLyricTrimMs(Number(kept.read(storageKey)))
  input.value = String(value)

  function draw(): void {
    const amount = `${(Math.abs(value) / 1000).toFixed(1)} s`
    // Where the value lies from left to right: 0 gives 50%, and 300 gives 3300 / 60 = 55%.
    host.style.setProperty('--trim-at', `${(value + RANGE_MS / 2) / (RANGE_MS / 100)}%`)
    setText(readout, `${value < 0 ? '−' : value > 0 ? '+' : ''}${amount}`)
    const spoken = value === 0 ? t('默认提前 0.5 秒') : `${t(value < 0 ? '提前' : '延后')} ${amount}`
    setAttribute(input, 'aria-valuetext', spoken)
    setAttribute(input, 'aria-label', t('歌词时间微调 · 居中时默认提前 0.5 秒'))
  }

  input.addEventListener('input', () => {
    value = normalizeLyricTrimMs(input.valueAsNumber)
    draw()
  })
  input.addEventListener('change', () => kept.write(storageKey, String(value)))
  followPointer(host, input)
  draw()

  return {
    // A getter, so that a caller who holds the object reads the present shift and not the first
    // one.
    get value() {
      return value
    },
    setLanguage(next) {
      language = next
      draw()
    },
  }
}

/** Flags for the style sheet: the indicator shows only for a hand or key that reaches for it. */
function followPointer(host: HTMLElement, input: HTMLInputElement): void {
  const release = () => setFlag(host, 'pressed', false)
  host.addEventListener('pointerenter', (event) => {
    // Touch sends enter and leave events too, but only a mouse can hover.
    if (event.pointerType === 'mouse') setFlag(host, 'hovered', true)
  })
  host.addEventListener('pointerleave', (event) => {
    if (event.pointerType === 'mouse') setFlag(host, 'hovered', false)
  })
  input.addEventListener('pointerdown', (event) => {
    setFlag(host, 'pointerMode', true)
    if (event.pointerType === 'mouse' || !event.isPrimary) return
    setFlag(host, 'hovered', false)
    setFlag(host, 'pressed', true)
  })
  // A press can end in several ways, and more than one of these may fire for it; repeating the
  // release changes nothing.
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture']) input.addEventListener(end, release)
  input.addEventListener('keydown', () => setFlag(host, 'pointerMode', false))
  input.addEventListener('blur', () => {
    setFlag(host, 'pointerMode', false)
    release()
  })
}
