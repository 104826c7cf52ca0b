const toDb = (level: number) => 20 * Math.log10(level)
const toLevel = (db: number) => 10 ** (db / 20)

/** The browser's curve between threshold and knee end: straight up to the threshold, then ever flatter. */
const kneeCurve = (level: number, threshold: number, bend: number) =>
  level < threshold ? level : threshold + (1 - Math.exp(-bend * (level - threshold))) / bend

/**
 * The gain in dB that the browser's compressor adds by itself, out of its settings in dB. It makes up for what full
 * scale would lose, and so lifts everything quiet, hiss first.
 */
export function ownMakeup(threshold: number, knee: number, ratio: number): number {
  const start = toLevel(threshold)
  const end = toLevel(threshold + knee)
  const slopeAtEnd = (bend: number) =>
    (toDb(kneeCurve(end * 1.001, start, bend)) - toDb(kneeCurve(end, start, bend))) / toDb(1.001)
  // The browser looks for the bend in as many steps.
  let [low, high, bend] = [0.1, 10_000, 5]
  for (let step = 0; step < 15; step += 1) {
    if (slopeAtEnd(bend) < 1 / ratio) high = bend
    else low = bend
    bend = Math.sqrt(low * high)
  }
  const full =
    end > 1 ? toDb(kneeCurve(1, start, bend)) : toDb(kneeCurve(end, start, bend)) - (threshold + knee) / ratio
  return -0.6 * full
}
