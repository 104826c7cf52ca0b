/** What readouts show without a running timecode. */
export const NO_TIMECODE = '--:--:--:--'
