/** Where the three rows of a display stand now. */
export interface LinePlacement {
  /** Index of the current line, -1 before the first. */
  readonly line: number
  /** Names the words and how they are laid out; empty when there are none. Under another key nothing glides. */
  readonly key: string
  /** What the upper row shows now. */
  readonly upperText: string
  /** The longest that the motion may take, in milliseconds. */
  readonly lengthMs: number
}

/** Lets the rows of a lyric display glide when the next line is sung; it never delays their texts. */
export interface LineMotion<Row> {
  /** One tick of the display's clock, before the current line is looked up. */
  sample(position: number, rate: number, playing: boolean): void
  /** The rows (previous, current, next; each text is its row's first child) have their new texts. */
  place(rows: readonly [Row, Row, Row], placement: LinePlacement): void
  destroy(): void
}
