/** A decoder may begin at one place in so many seconds of an MP3, */
export const ENTRY_STEP_SECONDS = 4

/** from here on, in each of the forms in which the player's server gives it. */
export const FIRST_ENTRY_SECONDS = { early: 0, late: 2 } as const

export type SongEntries = keyof typeof FIRST_ENTRY_SECONDS

export const isSongEntries = (value: string): value is SongEntries =>
  Object.hasOwn(FIRST_ENTRY_SECONDS, value)
