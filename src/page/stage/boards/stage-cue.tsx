import { type CSSProperties, memo, useLayoutEffect, useRef } from 'react'
import type { NoteTrack } from '#shared/show/records'
import type { StageAssistantDelivery } from '#shared/stage/assistant'
import type { RemoteTextCue } from '#shared/stage/text-cues'
import { clamp } from '#shared/values'
import './stage-cue.css'
import { Button } from '../../controls/button'
import { cueCardStyle } from '../../editing/text/cue-style'
import { RichCueText } from '../../editing/text/rich-cue-text'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { ChangeDisplay } from '../display-settings'
import type { Choose } from './choices'
import { ScaleSlider } from './scale-slider'

/** At this size of its letters a note is drawn as large as the pane says. */
const USUAL_SIZE = 22

interface MonitorStageCueProps {
  delivery: StageAssistantDelivery
  /** Below the lyrics. */
  compact?: boolean
  /** In percent. */
  textScale: number
  change: ChangeDisplay
  choose: Choose
}

/** What the people behind the stage were sent last, exactly as they have it. */
export const MonitorStageCue = memo(function MonitorStageCue(props: MonitorStageCueProps) {
  const { delivery, compact = false, textScale, change, choose } = props
  useUiPreferences()
  const { deliveryId, cue, cues } = delivery
  const reader = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new delivery is read from its top
  useLayoutEffect(() => {
    reader.current!.scrollTop = 0
  }, [deliveryId])
  return (
    <section className={compact ? 'stage-cue compact' : 'stage-cue'} style={cueCardStyle(asCard(cue))}>
      <header>
        <strong>{t('提示卡')}</strong>
        <small className="soft cut">{t('与台助同步')}</small>
        <label className="row">
          <span>{t('字号')}</span>
          <ScaleSlider label="提示卡字号" value={textScale} onChange={(size) => change({ cue: size })} />
          <output className="figure">{textScale}%</output>
        </label>
        <Button
          look="quiet"
          dense
          icon="close"
          label={t('收起本条提示')}
          title={t('只收起此看板的当前提示，新提示仍会显示')}
          onClick={() => choose({ dismissedCue: deliveryId })}
        />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it */}
      <div ref={reader} className="reader slim-bar" tabIndex={0}>
        {(cues.length > 0 ? cues : [cue]).map((one) => (
          <article key={one.id} className="paper" style={paperStyle(one, textScale)}>
            <RichCueText card={asCard(one)} />
          </article>
        ))}
      </div>
    </section>
  )
})

function paperStyle(cue: RemoteTextCue, textScale: number): CSSProperties {
  const size = clamp((cue.fontSize || USUAL_SIZE) / USUAL_SIZE, 0.7, 2)
  return { ...cueCardStyle(asCard(cue)), '--text-scale': (size * textScale) / 100 } as CSSProperties
}

/** The fields by which a card of the library is drawn. */
const asCard = (cue: RemoteTextCue): Partial<NoteTrack> => ({
  cardColor: cue.cardColor,
  noteText: cue.text,
  noteRuns: cue.runs,
  noteTextColor: cue.textColor,
  noteFontSize: cue.fontSize,
  noteTextAlign: cue.textAlign,
  noteFontFamily: cue.fontFamily,
  noteFontWeight: cue.fontWeight,
  noteItalic: cue.italic,
})
