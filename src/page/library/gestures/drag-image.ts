import { cueLabel } from '#shared/show/cards'
import type { Track } from '#shared/show/records'
import { t } from '../../text/i18n'

const WIDTH = 112
const HEIGHT = 48
const LABEL_WIDTH = 85
/** The image hangs below and to the right of the pointer, which stays free to aim. */
const POINTER = -12

/** A small sign in place of the browser's picture of a whole card, which would hide where it is going. */
export function setCompactTrackPreview(transfer: DataTransfer, track: Track, count: number): void {
  const canvas = document.createElement('canvas')
  const ratio = Math.min(2, window.devicePixelRatio || 1)
  canvas.width = WIDTH * ratio
  canvas.height = HEIGHT * ratio
  const drawing = canvas.getContext('2d')
  if (!drawing) return
  drawing.scale(ratio, ratio)

  drawing.beginPath()
  drawing.roundRect(2, 2, WIDTH - 4, HEIGHT - 4, 10)
  drawing.fillStyle = '#386e60'
  drawing.fill()
  drawing.strokeStyle = '#a4d3bb'
  drawing.stroke()

  drawing.fillStyle = '#d7eadd'
  for (let bar = 0; bar < 12; bar += 1) {
    const height = 3 + ((7 * bar + 3) % 10)
    drawing.fillRect(11 + 7 * bar, 14 - height / 2, 3, height)
  }

  drawing.fillStyle = '#ffffff'
  drawing.font = '600 11px system-ui, sans-serif'
  const label = count > 1 ? t('{0} 首音乐', [count]) : cueLabel(track) || t('音乐')
  drawing.fillText(
    shortened(label, (text) => drawing.measureText(text).width),
    11,
    35,
  )

  // The browser takes its picture only of what is in the document, and only after this event.
  Object.assign(canvas.style, {
    position: 'fixed',
    top: '0',
    left: '0',
    width: `${WIDTH}px`,
    height: `${HEIGHT}px`,
    zIndex: '-1',
    pointerEvents: 'none',
  })
  document.body.append(canvas)
  transfer.setDragImage(canvas, POINTER, POINTER)
  setTimeout(() => canvas.remove())
}

function shortened(label: string, widthOf: (text: string) => number): string {
  const characters = [...label]
  while (characters.length > 1 && widthOf(characters.join('')) > LABEL_WIDTH) characters.pop()
  const text = characters.join('')
  return text === label ? label : `${characters.slice(0, -1).join('')}…`
}
