import type { ReactNode } from 'react'
import type { FooterShortcuts } from '#shared/preferences/ui-preferences'
import { Button } from '../../controls/button'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './feature-row.css'

export type FeatureId = keyof FooterShortcuts

/** In the order in which footer and function menu show them. */
export const FOOTER_SHORTCUTS: readonly { id: FeatureId; label: string }[] = [
  { id: 'remote', label: '扫码遥控' },
  { id: 'board', label: '多端看板' },
  { id: 'sync', label: '多机同步' },
  { id: 'loudness', label: '响度统一' },
  { id: 'recording', label: '录音卡' },
  { id: 'fx', label: '输出 FX' },
  { id: 'lyrics', label: '歌词' },
  { id: 'timecode', label: 'LTC / MTC' },
  { id: 'midi', label: 'MIDI' },
  { id: 'schedule', label: '定时播放' },
]

interface ProFooterShortcutsProps {
  /** Whether each feature runs now; one that is missing here has no entry. */
  active: Partial<Record<FeatureId, boolean>>
  onOpen: (id: FeatureId) => void
  /** Always there, whatever entries were chosen. */
  scheduleControl?: ReactNode
  /** This computer follows another one. */
  following?: boolean
  followingPaused?: boolean
  /** In force in place of the preference. */
  loudnessEnabled?: boolean
}

/** The features that the operator keeps at hand. */
export function ProFooterShortcuts(props: ProFooterShortcutsProps) {
  const { active, onOpen, scheduleControl, following = false, followingPaused = false } = props
  const preferences = useUiPreferences()
  const shown = FOOTER_SHORTCUTS.filter(({ id }) => id in active && preferences.footerShortcuts[id])
  const isOn = (id: FeatureId) =>
    id === 'loudness' ? (props.loudnessEnabled ?? preferences.loudnessEnabled) : active[id] === true
  const labelOf = (id: FeatureId, label: string) => {
    if (id !== 'sync') return label
    return followingPaused ? '跟随已暂停' : following ? '多机跟随中' : label
  }
  return (
    <nav className="feature-row" aria-label={t('专业功能快捷入口')}>
      {shown.length > 0 && <span className="eyebrow">PRO</span>}
      {shown.map(({ id, label }) => (
        <span key={id} className="feature">
          <Button look="quiet" dense className={isOn(id) ? 'on' : undefined} onClick={() => onOpen(id)}>
            {t(labelOf(id, label))}
          </Button>
          {id === 'schedule' && scheduleControl}
        </span>
      ))}
      {!shown.some(({ id }) => id === 'schedule') && scheduleControl}
    </nav>
  )
}
