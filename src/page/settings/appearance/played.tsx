import { DEFAULT_PLAYED_COLOR } from '#shared/preferences/ui-preferences'
import { ColorPopover } from '../../editing/colors/color-popover'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { PreferenceSwitch } from '../preference-switch'

const COLORS = [
  {
    field: 'playedStripColor',
    title: '色条颜色',
    label: '已播放色条颜色',
    note: '普通卡片和列表的已播放标记',
  },
  {
    field: 'playedCardColor',
    title: '色卡背景颜色',
    label: '已播放色卡背景颜色',
    note: '卡片变色开启时的已播放背景',
  },
] as const

/** Whether cards that were played look different, and in which colours. */
export function PlayedSettings() {
  const preferences = useUiPreferences()
  return (
    <>
      <PreferenceSwitch
        field="playedTrackStyle"
        title="已播放歌曲视觉效果"
        hint="开启后标记已播放的音乐；可在音乐列表中点击“重置已播放”清除标记。"
      />
      {preferences.playedTrackStyle && (
        <div className="played-colors">
          {COLORS.map(({ field, title, label, note }) => (
            <div key={field} className="row">
              <ColorPopover
                label={label}
                value={preferences[field]}
                defaultColor={DEFAULT_PLAYED_COLOR}
                onChange={(color) => setUiPreferences({ [field]: color ?? DEFAULT_PLAYED_COLOR })}
              />
              <div>
                <strong>{t(title)}</strong>
                <p className="note">{t(note)}</p>
              </div>
            </div>
          ))}
        </div>
      )}
    </>
  )
}
