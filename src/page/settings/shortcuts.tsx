/*
 * Lists the shortcuts by group and lets each be recorded, cleared or reset with all the others.
 * Current keys come from the player state, and changes go through its operations. A single
 * recorder is shared by the action rows, and local state says which row it works for. Recording,
 * clearing and resetting all report to the one feedback line at the foot.
 */
import { useState } from 'react'
import { SHORTCUT_LABELS, type ShortcutAction } from '#shared/keyboard/shortcuts'
import { Badge } from '../controls/badge'
import { Button } from '../controls/button'
import { ShortcutFeedback } from '../controls/shortcut-feedback'
import { MARK, marked } from '../marks'
import { usePlayer, usePlayerState } from '../player/use-player'
import { t } from '../text/i18n'
import { KeyControls } from './key-controls'
import './shortcuts.css'
import { useSettingsRecorder } from './use-settings-recorder'
import { UtilityShortcut } from './utility-shortcut'

/**
 * Group names must match those in SHORTCUT_LABELS exactly; an action of any other group wouldn't
 * be listed.
 */
const GROUPS = ['播放', '编辑'].map((group) => ({
  group,
  actions: SHORTCUT_LABELS.filter((one) => one.group === group),
}))

/** The keys of all actions. One recorder serves them, since only one can wait for a key. */
export function ShortcutSettings() {
  const { ops } = usePlayer()
  const shortcuts = usePlayerState((state) => state.shortcuts)
  // Only a starting value: no row looks active until the recorder is capturing.
  const [action, setAction] = useState<ShortcutAction>('play')
  const { button, feedback, tell } = useSettingsRecorder({ kind: 'action', action })

  return (
    <section>
      <h2>{t('快捷键设置')}</h2>
      <p className="row">
        <span className="note">{t('点击按键即可更换；新按键会顶替已有绑定。')}</span>
        <Badge>{t('自动保存')}</Badge>
      </p>
      {GROUPS.map(({ group, actions }) => {
        // The marker shortcut isn't in SHORTCUT_LABELS, so this group draws it separately and
        // counts one more: with 6 actions the heading shows 7.
        const holdsMarkers = group === '播放'
        return (
          <section key={group} className="shortcut-group" aria-label={t(group)}>
            <h3>
              {t(group)} <span className="soft figure">{actions.length + (holdsMarkers ? 1 : 0)}</span>
            </h3>
            {actions.map((one) => (
              <div key={one.action} className="shortcut-row">
                <span>{t(one.label)}</span>
                <KeyControls
                  label={t(one.label)}
                  value={shortcuts[one.action]}
                  button={{
                    ...button,
                    capturing: button.capturing && one.action === action,
                    // Replaces the recorder's own onClick from the spread above, so it has to call
                    // that itself.
                    onClick() {
                      // Takes effect at the next render, which hands the recorder the action of
                      // this row. Comparing one.action with it, as capturing does, keeps the other
                      // rows from lighting up too.
                      setAction(one.action)
                      button.onClick()
                    },
                  }}
                  onClear={() => tell(ops.assignShortcut({ kind: 'action', action: one.action }, ''))}
                />
              </div>
            ))}
            {holdsMarkers && (
              <div {...marked(MARK.keyExempt)}>
                <UtilityShortcut utility="marker" title="波形快速标记" label="标记快捷键" />
              </div>
            )}
          </section>
        )
      })}
      <footer className="shortcut-foot">
        <ShortcutFeedback
          {...feedback}
          fallback={feedback.fallback ?? '清除后显示“未设置”，可随时重新录入。'}
        />
        <Button onClick={() => tell(ops.resetShortcuts())}>{t('一键恢复默认')}</Button>
      </footer>
      <p className="note">
        {t(
          '遥控器也可直接录入。选中上一曲 / 下一曲默认未设置，方向键仍用于选择；播放上一首 / 下一首默认使用 Page Up / Page Down。',
        )}
      </p>
    </section>
  )
}
