/*
 * Sets what double click, pause and the stop commands do to playing music. Everything is written
 * to the preference store at once, without a save step. The two fade-outs share one layout, driven
 * by a table of field names.
 */
import { NumericValue } from '../controls/numeric-value'
import { setUiPreferences, useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { PreferenceSwitch } from './preference-switch'

/**
 * Each row names two preferences: field is the on/off flag, seconds the length. As const keeps
 * these names literal, so that preferences[field] is typed as a boolean and preferences[seconds]
 * as a number.
 */
const STOP_FADES = [
  {
    title: 'ESC 键',
    hint: '默认关闭，Esc 立即停止全部音乐。开启后，按设定时长淡出全部在播音乐，再停止并回到各自起点；重复按键不延长。若修改了停止快捷键，此设置同样适用。',
    name: 'Esc 渐出秒数',
    field: 'escapeFadeOut',
    seconds: 'escapeFadeOutSeconds',
  },
  {
    title: '停止按钮',
    hint: '默认关闭，停止按钮立即停止全部音乐。开启后，按此处设定的时长淡出，再停止并回到各自起点；与 Esc 开关独立，重复点击不延长。',
    name: '停止按钮渐出秒数',
    field: 'stopButtonFadeOut',
    seconds: 'stopButtonFadeOutSeconds',
  },
] as const

/** What the operator's commands do to playing music. */
export function PlaybackSettings() {
  // Choosing 2.5 in the first row writes { escapeFadeOutSeconds: 2.5 } and nothing else. The
  // length can be edited only while its flag is on, and switching the flag off leaves the number
  // as it was.
  const preferences = useUiPreferences()
  return (
    <section>
      <h2>{t('播放操作')}</h2>
      <p className="note">
        {t(
          '全部停止后，空格播放选中的音乐；已有音乐播放或暂停时，空格只控制主波形显示的这一首。点选另一首正在播放或暂停的音乐可切换控制目标，选中未播放曲目不会改变当前目标。',
        )}
      </p>
      <PreferenceSwitch
        field="doubleClickPlay"
        title="双击卡片播放"
        hint="默认关闭。开启后，双击音乐卡片会从设定的开始位置播放。"
      />
      <PreferenceSwitch
        field="postFadeOut"
        title="后置淡出"
        hint="默认关闭。开启后，空格和暂停按钮会按曲目设置的渐出时间暂停；选中正在播放的曲目，再按回车可渐出停止。Esc 和上方停止按钮分别设置，曲目到达结尾时正常结束。"
      />
      <fieldset className="settings-group">
        <legend>{t('渐出式停止播放')}</legend>
        {STOP_FADES.map(({ title, hint, name, field, seconds }) => (
          <div key={field}>
            <PreferenceSwitch field={field} title={title} hint={hint} />
            <div className="settings-amount">
              <span>{t('渐出时长（秒）')}</span>
              <NumericValue
                name={t(name)}
                min={0.1}
                max={30}
                step={0.1}
                value={preferences[seconds]}
                disabled={!preferences[field]}
                onChange={(value) => setUiPreferences({ [seconds]: value })}
              />
              <small className="note">{t('0.1–30 秒；不足时在曲目结尾停止。')}</small>
            </div>
          </div>
        ))}
      </fieldset>
    </section>
  )
}
