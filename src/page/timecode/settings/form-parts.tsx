import { type ReactNode, useId } from 'react'
import type { ProControlConfig } from '#shared/control/config'
import type { Observable } from '#shared/observable'
import { RATES, rateText } from '#shared/timecode/rates'
import { clamp } from '#shared/values'
import { Button } from '../../controls/button'
import { NumberField, TextField } from '../../controls/field'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { TimecodeReadout } from '../readout'

interface HeadProps {
  /** Source texts. */
  title: string
  hint: string
  state: 'off' | 'busy' | 'on'
  texts: { readonly off: string; readonly busy: string; readonly on: string }
  onPress: () => void
}

/** What a direction is for, and the button that lets it run. */
export function Head({ title, hint, state, texts, onPress }: HeadProps) {
  const { control } = usePlayer()
  const loaded = useObservable(control.settings, (settings) => settings.loaded)
  return (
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
  )
}

interface ReadingProps {
  timecode: Observable<string>
  rate: ProControlConfig['fps'] | null
  /** A source text. */
  status: string
}

/** The timecode, large enough to be read while hands are on another device. */
export function Reading({ timecode, rate, status }: ReadingProps) {
  return (
    <p className="timecode-reading">
      <TimecodeReadout source={timecode} />
      <span role="status">
        {rate && `${rateText(rate)} · `}
        {t(status)}
      </span>
    </p>
  )
}

/** One rate for both directions. */
export function RateChoice({ title, disabled }: { title: string; disabled: boolean }) {
  const { control } = usePlayer()
  return (
    <ListChoice
      title={title}
      value={useObservable(control.settings, ({ value }) => value.fps)}
      options={RATES.map((value) => ({ value, label: rateText(value) }))}
      disabled={disabled}
      onChoose={(fps) => control.change({ fps })}
    />
  )
}

function Row({
  title,
  hint,
  children,
}: {
  title: string
  hint?: string
  children: (id: string) => ReactNode
}) {
  const id = useId()
  return (
    <div className="list-choice">
      <label htmlFor={id}>{t(title)}</label>
      {children(id)}
      {hint && (
        <small className="note" id={`${id}-hint`}>
          {t(hint)}
        </small>
      )}
    </div>
  )
}

interface AmountProps {
  title: string
  hint?: string
  value: number
  lowest: number
  highest: number
  step?: number
  /** What an emptied field means. */
  emptied: number
  disabled: boolean
  onChange: (value: number) => void
}

export function Amount({ title, hint, value, lowest, highest, step = 1, emptied, ...rest }: AmountProps) {
  const { disabled, onChange } = rest
  return (
    <Row title={title} {...(hint && { hint })}>
      {(id) => (
        <NumberField
          id={id}
          aria-describedby={hint && `${id}-hint`}
          min={lowest}
          max={highest}
          step={step}
          value={value}
          disabled={disabled}
          onChange={(typed) => onChange(clamp(typed, lowest, highest))}
          onInput={({ currentTarget }) => {
            if (currentTarget.value === '') onChange(emptied)
          }}
        />
      )}
    </Row>
  )
}

interface StartProps {
  title: string
  hint: string
  field: 'offset' | 'outputOffset'
  placeholder: string
  disabled: boolean
}

/** A start timecode is kept as it is typed, and judged when it is used. */
export function StartTimecode({ title, hint, field, placeholder, disabled }: StartProps) {
  const { control } = usePlayer()
  const value = useObservable(control.settings, (settings) => settings.value[field])
  return (
    <Row title={title} hint={hint}>
      {(id) => (
        <TextField
          id={id}
          className="figure"
          aria-describedby={`${id}-hint`}
          maxLength={11}
          placeholder={placeholder}
          spellCheck={false}
          autoComplete="off"
          value={value}
          disabled={disabled}
          onChange={(text) => control.change({ [field]: text })}
        />
      )}
    </Row>
  )
}

/** One line for whatever went wrong last, in both directions. */
export function Failure() {
  const error = useObservable(usePlayer().control.error)
  return (
    error && (
      <p className="told error" role="alert">
        {t(error)}
      </p>
    )
  )
}
