/*
 * Holds which band is selected and lays out the graph, the output meters and a column of controls
 * per band. Graph and columns read the same value and send their edits through one onEdit, which
 * editBand applies to the settings; the result returns as a new value.
 */
import { useCallback, useState } from 'react'
import { type EqBandId, getEqBand } from '#shared/audio/output-fx'
import { t } from '../../../text/i18n'
import { EQ_BANDS, highestFrequency } from '../curves'
import { OutputMeters } from '../output-meters'
import type { PanelProps } from '../panel'
import { type BandEdit, editBand } from './band-edit'
import { EqBandControls } from './eq-band-controls'
import { EqGraph } from './eq-graph'

/** Graph and columns edit the same four bands, one of which is selected in both. */
export function EqPanel({ value, onChange, live, sampleRate }: PanelProps & { sampleRate: number }) {
  const [selected, setSelected] = useState<EqBandId>('low')
  // The function form applies each edit to the settings present at that moment, so edits in quick
  // succession don't undo one another. A stable identity also lets the memo around EqGraph skip
  // needless redraws.
  const onEdit = useCallback(
    (edit: BandEdit) => onChange((present) => editBand(present, edit, sampleRate)),
    [onChange, sampleRate],
  )
  return (
    <>
      <div className="panel-display">
        <EqGraph {...{ value, sampleRate, selected, onEdit }} onSelect={setSelected} />
        <OutputMeters live={live} />
      </div>
      <div className="eq-bands">
        {EQ_BANDS.map(({ id }) => (
          <EqBandControls
            key={id}
            id={id}
            {...getEqBand(value, id, sampleRate)}
            gain={value.eq[id]}
            highest={highestFrequency(sampleRate)}
            selected={id === selected}
            onSelect={setSelected}
            onEdit={onEdit}
          />
        ))}
      </div>
      <p className="note guide">
        <span>{t('拖动节点或旋钮调整 · Shift 精调')}</span>
        <span>{t('彩色节点控制各自频段，叠加结果见总响应曲线')}</span>
      </p>
    </>
  )
}
