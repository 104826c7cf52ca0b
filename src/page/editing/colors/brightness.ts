import { isCardColor } from '#shared/show/card-fields'
import { clamp } from '#shared/values'

/** One colour of a palette, with the hue that it keeps while it is made lighter or darker. */
export interface PaletteBrightness {
  /** Upper case. */
  readonly color: string
  /** In degrees, from 0 and below 360. */
  readonly hue: number
  /** From 0 to 1. */
  readonly saturation: number
  /** In percent, not rounded. */
  readonly lightness: number
}

/**
 * Reads a colour. Given the record that its place in the palette had before, an unchanged colour keeps it:
 * black and white have lost the hue from which they were pulled.
 */
export function readPaletteBrightness(value: string, previous?: PaletteBrightness): PaletteBrightness {
  if (!isCardColor(value)) throw new TypeError('Invalid palette color')
  const color = value.toUpperCase()
  if (previous?.color === color) return previous
  const part = (at: number) => Number.parseInt(color.slice(at, at + 2), 16) / 255
  const [red, green, blue] = [part(1), part(3), part(5)]
  const high = Math.max(red, green, blue)
  const low = Math.min(red, green, blue)
  const spread = high - low
  const lightness = (high + low) / 2
  if (spread === 0) return { color, hue: 0, saturation: 0, lightness: lightness * 100 }
  const sixth =
    high === red
      ? (green - blue) / spread
      : high === green
        ? (blue - red) / spread + 2
        : (red - green) / spread + 4
  return {
    color,
    hue: (sixth * 60 + 360) % 360,
    saturation: spread / (1 - Math.abs(2 * lightness - 1)),
    lightness: lightness * 100,
  }
}

/** The colour at another lightness, in percent. */
export function setPaletteBrightness(source: PaletteBrightness, percent: number): PaletteBrightness {
  if (!Number.isFinite(percent)) throw new TypeError('Invalid palette brightness')
  const lightness = clamp(percent, 0, 100)
  const level = lightness / 100
  const sixth = source.hue / 60
  const most = (1 - Math.abs(2 * level - 1)) * source.saturation
  const middle = most * (1 - Math.abs((sixth % 2) - 1))
  const channels = [
    [most, middle, 0],
    [middle, most, 0],
    [0, most, middle],
    [0, middle, most],
    [middle, 0, most],
    [most, 0, middle],
  ][Math.floor(sixth)]!
  const pairs = channels.map((value) =>
    Math.round((value + level - most / 2) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return { ...source, lightness, color: `#${pairs.join('')}`.toUpperCase() }
}
