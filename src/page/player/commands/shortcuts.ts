import {
  type AcceptedShortcutPlan,
  planShortcutAssignment,
  planShortcutReset,
  type ReplacedShortcut,
  type ShortcutOwners,
} from '#shared/keyboard/assignment'
import { SHORTCUT_LABELS } from '#shared/keyboard/shortcuts'
import { t } from '../../text/i18n'
import type { PlayerCore } from '../core/core'
import type { ShortcutAnswer, ShortcutOps } from '../core/ops'

const NAMED = 3
const NAME_LENGTH = 60

/** Why a key can't be taken, in words. */
export const REFUSED = {
  waveform: '此组合键已用于波形缩放，请选择其他快捷键。',
  navigation: '此按键已用于选择曲目，请使用其他按键或组合键。',
  'missing-track': '曲目已不存在，请重新选择。',
  invalid: '无法识别此快捷键，请重新录入。',
}

function shorten(name: string): string {
  const letters = [...name]
  return letters.length > NAME_LENGTH ? `${letters.slice(0, NAME_LENGTH - 1).join('')}…` : name
}

function ownerLabel({ target, projectTitle, trackTitle }: ReplacedShortcut): string {
  if (target.kind === 'utility') return t(target.utility === 'duck' ? '闪避' : '波形快速标记')
  if (target.kind === 'track') {
    return t('“{0}”播放', [shorten([projectTitle, trackTitle].filter(Boolean).join(' / '))])
  }
  return t(SHORTCUT_LABELS.find((one) => one.action === target.action)?.label ?? target.action)
}

/** Gives keys to actions, utilities and cards; whoever had the key loses it, and the operator is told. */
export function createShortcuts({ env, store, guards, ops }: PlayerCore): ShortcutOps {
  const { preferences } = env
  const owners = (): ShortcutOwners => {
    const { projects, shortcuts } = store.get()
    const { duckingShortcut, waveformMarkerShortcut } = preferences.get()
    return { projects, shortcuts, preferences: { duckingShortcut, waveformMarkerShortcut } }
  }
  const refuse = (message: string): ShortcutAnswer => {
    ops.notify(message, 'error')
    return { ok: false, message }
  }

  function nameOwners(replaced: readonly ReplacedShortcut[], nameOf: typeof ownerLabel): string {
    const separator = preferences.get().locale === 'en' ? ', ' : '、'
    const names = replaced.slice(0, NAMED).map(nameOf).join(separator)
    return replaced.length > NAMED ? t('{0}等{1}项', [names, replaced.length]) : names
  }

  function feedback({ replaced }: AcceptedShortcutPlan, otherwise: string): string {
    if (replaced.length === 0) return t(otherwise)
    return t('{0}快捷键已被替换', [nameOwners(replaced, ownerLabel)])
  }

  function commit(plan: AcceptedShortcutPlan, otherwise: string): ShortcutAnswer {
    const before = owners()
    if (plan.projects !== before.projects && guards.edits()) {
      const { showLocked } = store.get()
      return refuse(
        showLocked ? '请先解除演出锁，再替换曲目快捷键。' : '请先退出多机跟随，再替换曲目快捷键。',
      )
    }
    if (!plan.changed) return { ok: true, message: t('快捷键未改变') }
    const message = feedback(plan, otherwise)
    const { duckingShortcut, waveformMarkerShortcut } = plan.preferences
    store.batch(() => {
      store.set({ projects: plan.projects, shortcuts: plan.shortcuts })
      const changed =
        duckingShortcut !== before.preferences.duckingShortcut ||
        waveformMarkerShortcut !== before.preferences.waveformMarkerShortcut
      if (changed) preferences.set({ duckingShortcut, waveformMarkerShortcut })
    })
    ops.notify(message)
    return { ok: true, message }
  }

  return {
    assignShortcut(target, chord) {
      const plan = planShortcutAssignment(owners(), target, chord)
      if (!plan.ok) return refuse(REFUSED[plan.reason])
      return commit(plan, chord ? '快捷键已更新' : '快捷键已清除')
    },
    shortcutHolders(target, chord) {
      const plan = planShortcutAssignment(owners(), target, chord)
      if (!plan.ok) return ''
      // In its own show the card alone says enough.
      return nameOwners(plan.replaced, (owner) =>
        owner.trackTitle ? t('“{0}”的播放按键', [shorten(owner.trackTitle)]) : ownerLabel(owner),
      )
    },
    resetShortcuts: () => commit(planShortcutReset(owners()), '已恢复默认快捷键'),
  }
}
