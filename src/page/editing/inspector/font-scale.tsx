import { type MouseEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { normalizeTrackFontScale } from '#shared/show/card-fields'
import { clamp } from '#shared/values'
import { Button } from '../../controls/button'
import { Slider } from '../../controls/slider'
import { Popover } from '../../controls/surfaces/popover'
import { CLASS, MARK, marked } from '../../marks'
import { t } from '../../text/i18n'
import './font-scale.css'
import { wheelSteps } from './wheel-steps'

const LEAST = 50
const MOST = 150
const STEP = 5

interface FontScalePopoverProps {
  /** 1 is the usual size. */
  value: number | undefined
  /** Source texts. */
  label: string
  scope?: string
  /** None goes back to the usual size. */
  onChange: (scale: number | undefined) => void
}

/** A button that opens a slider for the size of texts. It is a matter of the view, so no lock concerns it. */
export function FontScalePopover({ value, label, scope = '全部演出通用', onChange }: FontScalePopoverProps) {
  const control = useRef<HTMLSpanElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<'pointer' | 'key' | null>(null)
  const percent = Math.round(100 * (normalizeTrackFontScale(value) ?? 1))
  const choose = (next: number) => onChange(normalizeTrackFontScale(next / 100))

  const turn = useEffectEvent((steps: number) => {
    const next = clamp(percent - STEP * steps, LEAST, MOST)
    if (next !== percent) choose(next)
  })
  useEffect(() => {
    const element = control.current
    if (!open || !element) return
    if (open === 'key') element.querySelector('input')?.focus()
    const listen = wheelSteps((steps) => turn(steps))
    // React's own listeners may not hold the page back.
    element.addEventListener('wheel', listen, { passive: false })
    return () => element.removeEventListener('wheel', listen)
  }, [open])

  return (
    <span ref={control} className={CLASS.fontControl} {...marked(MARK.keyExempt, MARK.waveformControls)}>
      <Button
        ref={trigger}
        dense
        label={t(label)}
        title={`${t(label)} · ${t(scope)} · ${percent}%`}
        aria-haspopup="dialog"
        aria-expanded={open !== null}
        // A key clicks without a count.
        onClick={(event: MouseEvent) => setOpen(open ? null : event.detail === 0 ? 'key' : 'pointer')}
      >
        Aa
      </Button>
      {open && (
        // Not a dialog: playback keys go on working while it is open.
        <Popover
          role="group"
          className="font-scale"
          title={t(label)}
          place={trigger}
          beside={{ end: true }}
          onClose={() => setOpen(null)}
        >
          <p className="note">{t(scope)}</p>
          <span className="figure">{percent}%</span>
          <span className="larger">A</span>
          <Slider
            aria-label={t(label)}
            aria-valuetext={`${percent}%`}
            aria-orientation="vertical"
            min={LEAST}
            max={MOST}
            step={STEP}
            value={percent}
            onChange={choose}
          />
          <span className="smaller">A</span>
          <Button look="quiet" dense onClick={() => onChange(undefined)}>
            {t('恢复默认')}
          </Button>
        </Popover>
      )}
    </span>
  )
}
