import type { ReactNode } from 'react'
import type { MidiAction } from '#shared/control/actions'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { bindingText } from '../message-text'

interface BindingRowProps {
  action: MidiAction
  /** A source text. */
  label: string
  enabled: boolean
  /** How its knob is read. */
  children: ReactNode
}

/** One action, the control that it listens to, and how it gets another one. */
export function BindingRow({ action, label, enabled, children }: BindingRowProps) {
  const { control } = usePlayer()
  const bindings = useObservable(control.settings, ({ value }) => value.bindings)
  const learning = useObservable(control.learning, (one) => one === action)
  const binding = bindings.find((one) => one.action === action)
  return (
    <li>
      <div className="midi-binding">
        <span>{t(label)}</span>
        <span className={binding ? 'figure' : 'soft'}>{binding ? bindingText(binding) : t('未绑定')}</span>
        <Button
          dense
          pressed={learning}
          disabled={!enabled}
          onClick={() => control.learn(learning ? null : action)}
        >
          {t(learning ? '等待输入… 取消' : '学习')}
        </Button>
        <Button
          dense
          look="quiet"
          label={t('清除{0} MIDI 绑定', [t(label)])}
          disabled={!binding}
          onClick={() => control.change({ bindings: bindings.filter((one) => one !== binding) })}
        >
          {t('清除')}
        </Button>
      </div>
      {children}
    </li>
  )
}
