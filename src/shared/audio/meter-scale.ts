export const METER_FLOOR_DB = -60
/** Where 0 dBFS stands on every meter of the system. */
const METER_FULL_SCALE_LEVEL = 0.85

/** A level's place on the meters, 0 to 1; the part above full scale is drawn wider. */
export function meterDisplayLevel(db: number): number {
  if (!Number.isFinite(db)) return 0
  const level =
    db <= 0
      ? ((db - METER_FLOOR_DB) / -METER_FLOOR_DB) * METER_FULL_SCALE_LEVEL
      : METER_FULL_SCALE_LEVEL + (db / 6) * (1 - METER_FULL_SCALE_LEVEL)
  return Math.min(1, Math.max(0, level))
}
