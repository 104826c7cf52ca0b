import { type EqBandId, isCutFilter, normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'
import { inRange } from '#shared/show/field-rules'
import { isRecord } from '#shared/values'

const CUT_BANDS: readonly EqBandId[] = ['low', 'high']
const isQ = inRange(0.1, 12)

/**
 * The complete effects out of any value, as a package holds them. Earlier releases wrote the q of a shelf for cut
 * filters too; it has no effect, and stays.
 */
export function portableFx(value: unknown): OutputFx {
  const fx = normalizeOutputFx(value)
  const eq = isRecord(value) && isRecord(value.eq) ? value.eq : {}
  for (const id of CUT_BANDS) {
    const band = isRecord(eq.bands) ? eq.bands[id] : undefined
    if (isCutFilter(fx.eq.bands[id].type) && isRecord(band) && isQ(band.q)) {
      fx.eq.bands[id].q = band.q as number
    }
  }
  return fx
}
