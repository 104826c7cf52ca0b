/*
 * Offers the display preferences for playback: the standby card with its position, and the
 * waveform magnifier. Switches and radios write straight to the preference store, and its hook
 * redraws them with the new value.
 */
import { Radio } from '../controls/choice'
import { MARK, marked } from '../marks'
import { setUiPreferences, useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { PreferenceSwitch } from './preference-switch'

/**
 * The ids are the stored values. As const keeps them as literal types, which the placement
 * preference can be checked against.
 */
const PLACES = [
  { id: 'after-source', title: '跳转音乐后方' },
  { id: 'category-end', title: '分类末尾' },
] as const

/** What the window shows of playing music. */
export function PlaybackDisplaySettings() {
  // The placement shows only while the card is enabled; hiding the choices doesn't touch the
  // stored one.
  const { standbyStatusEnabled, standbyStatusPlacement } = useUiPreferences()
  return (
    <section {...marked(MARK.playbackDisplayControls)}>
      <h2>{t('播放状态与波形')}</h2>
      <PreferenceSwitch
        field="standbyStatusEnabled"
        title="候场歌曲播放卡"
        hint="实际播放候场音乐时，在原分类显示候场歌名与转盘；停止后自动收起，不增加曲目。"
      />
      {standbyStatusEnabled && (
        <fieldset className="settings-choices">
          <legend>{t('显示位置')}</legend>
          {PLACES.map(({ id, title }) => (
            <Radio
              key={id}
              name="standby-place"
              checked={standbyStatusPlacement === id}
              onChoose={() => setUiPreferences({ standbyStatusPlacement: id })}
            >
              {t(title)}
            </Radio>
          ))}
        </fieldset>
      )}
      <PreferenceSwitch
        field="waveformMagnifierEnabled"
        title="波形放大镜"
        hint="显示鼠标附近的局部波形细节。关闭后，悬停时间、范围、标记和手动缩放仍可使用。"
      />
    </section>
  )
}
