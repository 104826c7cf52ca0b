import type { ReactNode } from 'react'
import type { ProControlConfig } from '#shared/control/config'
import type { Observable } from '#shared/observable'
import { RATES, rateText } from '#shared/timecode/rates'
import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { TimecodeReadout } from '../readout'

const PROTOCOLS = ['mtc', 'ltc'] as const

interface DirectionFormProps {
  /** A source text, as all others here. */
  title: string
  hint: string
  state: 'off' | 'busy' | 'on'
  /** What its button says in each state. */
  texts: { readonly off: string; readonly busy: string; readonly on: string }
  onPress: () => void
  timecode: Observable<string>
  rate: ProControlConfig['fps'] | null
  status: string
  /** What has to be done before anything here. */
  first?: ReactNode
  protocol: {
    readonly title: string
    readonly name?: string
    readonly field: 'source' | 'sendSource'
    readonly labels: Readonly<Record<(typeof PROTOCOLS)[number], string>>
  }
  rateTitle: string
  /** What only this direction needs. */
  children: ReactNode
}

/** One of the two directions: what it is for, its button, the timecode at a glance, and what both have to know. */
export function DirectionForm({
  title,
  hint,
  state,
  texts,
  onPress,
  protocol,
  ...props
}: DirectionFormProps) {
  const { control } = usePlayer()
  const { loaded, value: config } = useObservable(control.settings)
  const locked = useObservable(control.locked)
  const error = useObservable(control.error)
  const { field, labels, ...names } = protocol
  return (
    <section>
      <div className="switch-row">
        <div>
          <h2>{t(title)}</h2>
          <p>{t(hint)}</p>
        </div>
        <Button
          look={state === 'off' ? 'primary' : 'plain'}
          pressed={state === 'on'}
          busy={state === 'busy'}
          disabled={!loaded || state === 'busy'}
          onClick={onPress}
        >
          {t(texts[state])}
        </Button>
      </div>
      <p className="timecode-reading">
        <TimecodeReadout source={props.timecode} />
        <span role="status">
          {props.rate && `${rateText(props.rate)} · `}
          {t(props.status)}
        </span>
      </p>
      {error && (
        <p className="told error" role="alert">
          {t(error)}
        </p>
      )}
      {props.first}
      <div className="timecode-fields">
        <ListChoice
          {...names}
          value={config[field]}
          options={PROTOCOLS.map((value) => ({ value, label: t(labels[value]) }))}
          disabled={locked}
          onChoose={(value) => control.change({ [field]: value })}
        />
        <ListChoice
          title={props.rateTitle}
          value={config.fps}
          options={RATES.map((value) => ({ value, label: rateText(value) }))}
          disabled={locked}
          onChoose={(fps) => control.change({ fps })}
        />
      </div>
      {props.children}
    </section>
  )
}
