import { audioNow } from '../params'

/** Lowers a whole output while the operator speaks over it. */
export interface DuckingControl {
  /** Drives this stage from now on; it takes the present level at once. */
  bind(stage: GainNode | null): void
  /** The percent is what remains of the level, not what is taken away. */
  set(active: boolean, percent: number): void
}

const DOWN_SECONDS = 0.12
const UP_SECONDS = 0.18
const DEFAULT_PERCENT = 25

export function createDuckingControl(): DuckingControl {
  let stage: GainNode | null = null
  let target = 1
  let ramp = { from: 1, to: 1, start: 0, end: 0 }

  const levelAt = (time: number) => {
    if (ramp.end <= ramp.start || time >= ramp.end) return ramp.to
    return ramp.from + (ramp.to - ramp.from) * Math.max(0, (time - ramp.start) / (ramp.end - ramp.start))
  }

  return {
    bind(next) {
      stage = next
      ramp = { from: target, to: target, start: 0, end: 0 }
      if (!stage) return
      const now = stage.context.currentTime
      stage.gain.cancelScheduledValues(now)
      stage.gain.setValueAtTime(target, now)
    },
    set(active, percent) {
      const remains = Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : DEFAULT_PERCENT
      const next = active ? remains / 100 : 1
      if (next === target) return
      target = next
      if (!stage) return
      const now = audioNow(stage.context)
      ramp = { from: levelAt(now), to: target, start: now, end: now + (active ? DOWN_SECONDS : UP_SECONDS) }
      stage.gain.cancelScheduledValues(now)
      stage.gain.setValueAtTime(ramp.from, now)
      stage.gain.linearRampToValueAtTime(target, ramp.end)
    },
  }
}
