/** The answer of whatever only had to be written. */
export interface Saved {
  ok: true
}
