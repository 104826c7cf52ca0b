import type { ReactNode } from 'react'
import '../../controls/field.css'
import { MARK, marked } from '../../marks'
import { type CardText, useCardText } from './use-card-text'

const LONGEST = 40

interface CardTextFieldProps extends CardText {
  /** Over the field, in front of the controls. */
  heading: string
  /** Colour, size and whatever else belongs to the text. */
  controls: ReactNode
  /** The accessible name. */
  label: string
  placeholder: string
  disabled: boolean
}

/** A short text of a card with its controls, and how much of its length is used. */
export function CardTextField(props: CardTextFieldProps) {
  const { heading, controls, label, placeholder, disabled, ...text } = props
  const field = useCardText(text)
  return (
    <>
      <div className="row card-text-heading" {...marked(MARK.keyExempt)}>
        <strong>{heading}</strong>
        <span className="row">{controls}</span>
      </div>
      <span className="counted">
        <input
          type="text"
          className="field"
          {...marked(MARK.keyExempt)}
          aria-label={label}
          placeholder={placeholder}
          disabled={disabled}
          {...field}
        />
        <span className="figure">
          {field.value.length}/{LONGEST}
        </span>
      </span>
    </>
  )
}
