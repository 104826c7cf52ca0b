import { type EqBand, type EqBandId, getEqBand, type OutputFx } from '#shared/audio/output-fx'

/** What a graph node or a band's controls ask for. */
export interface BandEdit {
  readonly id: EqBandId
  readonly patch?: Partial<EqBand>
  /** In dB. */
  readonly gain?: number
}

/** The record with the edit in it; everything that it doesn't name stays. */
export function editBand(fx: OutputFx, { id, patch, gain }: BandEdit, sampleRate: number): OutputFx {
  const band = { ...getEqBand(fx, id, sampleRate), ...patch }
  const eq = { ...fx.eq, bands: { ...fx.eq.bands, [id]: band } }
  return { ...fx, eq: gain === undefined ? eq : { ...eq, [id]: gain } }
}
