import { NumericValue } from '../controls/numeric-value'
import { SwitchRow } from '../controls/switch'
import { MARK, marked } from '../marks'
import { useGuards, useSoundRules } from '../player/use-player'
import { setUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { PreferenceSwitch } from './preference-switch'
import { UtilityShortcut } from './utility-shortcut'

/** Tools of the editor, and helpers of the show. */
export function UtilitySettings() {
  return (
    <>
      <section>
        <h2>{t('曲目编辑工具')}</h2>
        <PreferenceSwitch
          field="speedPitchEnabled"
          title="变速变调"
          hint="在编辑区显示速度与调性设置。关闭仅隐藏工具，已设置的曲目保持原样。"
        />
        <PreferenceSwitch
          field="smartChannelEnabled"
          title="单声道变双声道"
          hint="在编辑区显示智能声道开关，将单边有声的音乐补齐到左右两边，保留原文件。"
        />
      </section>
      <section>
        <h2>{t('演出辅助')}</h2>
        <PreferenceSwitch
          field="skipTextCues"
          title="快捷键跳过文字卡"
          hint="开启后，方向键与 MIDI 只选择和播放音乐，跳过提示卡与节目单；仍可用鼠标打开编辑。"
        />
        <PreferenceSwitch
          field="durationStatsEnabled"
          title="排演总时长"
          hint="在底栏显示排演总时长，可选择分类、演出或框选曲目，并加入曲间间隔与额外空场。"
        />
        <Ducking />
      </section>
    </>
  )
}

function Ducking() {
  const { duckingEnabled, duckingPercent } = useSoundRules()
  const locked = useGuards((guards) => guards.commands())
  return (
    <div title={locked ? t('由同步主机控制') : undefined}>
      <SwitchRow
        title={t('闪避')}
        label={t('启用闪避')}
        hint={t('临时降低音乐，方便讲话。再次点击平滑恢复，不改变主音量或单曲音量；每次启动默认未闪避。')}
        on={duckingEnabled}
        disabled={locked}
        onChange={(on) => setUiPreferences({ duckingEnabled: on })}
      />
      <div className="settings-amount" {...marked(MARK.keyExempt)}>
        <span>{t('降低到主音量的')}</span>
        <NumericValue
          name={t('闪避保留音量百分比')}
          min={0}
          max={100}
          unit="%"
          value={duckingPercent}
          disabled={locked}
          onChange={(percent) => setUiPreferences({ duckingPercent: percent })}
        />
        <UtilityShortcut utility="duck" label="闪避快捷键" />
      </div>
    </div>
  )
}
