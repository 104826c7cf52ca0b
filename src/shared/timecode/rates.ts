/** Frames a second. 29.97 is always counted drop-frame, the others never. The place in the list is MIDI's number. */
export const RATES = [24, 25, 29.97, 30] as const
export type TimecodeRate = (typeof RATES)[number]

export const isTimecodeRate = (value: unknown): value is TimecodeRate => RATES.includes(value as TimecodeRate)

export const exactTimecodeRate = (fps: TimecodeRate): number => (fps === 29.97 ? 30000 / 1001 : fps)

/** The frames that a second has in the count. */
export const nominalRate = (fps: TimecodeRate): number => Math.ceil(fps)

export const isDropFrame = (fps: TimecodeRate): boolean => fps === 29.97

/** As operators read it. */
export const rateText = (fps: TimecodeRate): string => (isDropFrame(fps) ? '29.97 DF' : `${fps} fps`)
