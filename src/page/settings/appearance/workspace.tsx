/*
 * Lays out the workspace part of the appearance settings: three on/off preferences, then
 * PlayedSettings. It holds no state; each PreferenceSwitch reads and writes the preference that
 * its field names, so another flag needs only another element here.
 */
import { t } from '../../text/i18n'
import { PreferenceSwitch } from '../preference-switch'
import { PlayedSettings } from './played'

export function WorkspaceSettings() {
  return (
    <section>
      <h2>{t('工作区布局')}</h2>
      <PreferenceSwitch
        field="flexibleLayout"
        title="编辑区可隐藏"
        hint="开启后，可拖动左右分隔线调整宽窄，独立隐藏演出与分类、编辑区和导入栏；隐藏后可随时点选显示。"
      />
      <p className="note">{t('关闭此选项可恢复完整布局，已保存的宽度和隐藏状态会保留。')}</p>
      <PreferenceSwitch
        field="preciseTime"
        title="启用精准时间"
        hint="默认关闭。开启后，顶部播放时间与剩余时间显示到百分之一秒，例如 03:20.52。小数部分较小、较暗，便于快速读数。"
      />
      <PreferenceSwitch
        field="fullCardColor"
        title="卡片变色"
        hint="每首音乐的色条颜色将铺满整张卡片，未选色时使用青绿色。点击备注名旁的色块改色，或右键批量改色。"
      />
      <PlayedSettings />
    </section>
  )
}
