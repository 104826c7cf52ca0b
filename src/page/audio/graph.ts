/** Runs a clean-up step that may fail on a stage or element in an odd state: nothing is left to do then. */
export function attempt(step: () => void): void {
  try {
    step()
  } catch {
    // What cannot be released any more is released already.
  }
}

export function disconnectAll(stages: Iterable<AudioNode>): void {
  for (const stage of stages) attempt(() => stage.disconnect())
}
