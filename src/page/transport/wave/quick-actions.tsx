import { memo, type SyntheticEvent } from 'react'
import { Button } from '../../controls/button'
import { CLASS, MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { spanOf, type WaveformViewport } from './viewport'

interface QuickActionsProps {
  viewport: WaveformViewport
  verticalScale: number
  onReset: () => void
}

const keepInside = (event: SyntheticEvent) => event.stopPropagation()
const rounded = (value: number, digits: number) => `${Number(value.toFixed(digits))}×`

/** What a waveform out of its usual form offers. */
export const QuickActions = memo(function QuickActions(props: QuickActionsProps) {
  useUiPreferences()
  const { viewport, verticalScale, onReset } = props
  const zoom = 1 / spanOf(viewport)
  const wide = zoom > 1.001
  const tall = Math.abs(verticalScale - 1) > 0.001
  if (!wide && !tall) return null
  return (
    <div
      role="toolbar"
      className={CLASS.waveActions}
      {...marked(MARK.waveformControls, MARK.keyExempt)}
      onPointerDown={keepInside}
      onDoubleClick={keepInside}
    >
      <Button
        aria-label={t('还原波形')}
        title={t('还原横向与纵向显示，不改变音量或播放位置')}
        onClick={onReset}
      >
        {wide && `↔ ${rounded(zoom, 1)} `}
        {tall && `↕ ${rounded(verticalScale, 2)} `}
        <span className="word">{t('还原波形')}</span>
      </Button>
    </div>
  )
})

/**
 * It asks nothing, so it stands in the line of the ruler: on the waveform a double click near the end would hit it.
 */
export function ClearMarkers({ markers, onClear }: { markers: number; onClear: () => void }) {
  return (
    <div role="toolbar" className={CLASS.waveActions} {...marked(MARK.waveformControls, MARK.keyExempt)}>
      <Button look="quiet" title={t('清空当前音乐的波形标记')} onClick={onClear}>
        {`${t('清空标记')} ${markers}`}
      </Button>
    </div>
  )
}
