import type { TextTrack } from '#shared/show/records'
import { t } from '../../text/i18n'
import { cueDocumentStyle } from '../text/cue-style'
import { RichCueText } from '../text/rich-cue-text'
import { Heading } from './heading'
import type { Inspected } from './inspector'

interface TextCardProps extends Inspected {
  readonly card: TextTrack
}

/** The inspector's face for notes and programme sheets: their text is the largest thing in it. */
export function TextCard({ card, cards, category, locked }: TextCardProps) {
  const isProgram = card.kind === 'program'
  return (
    <>
      <Heading category={category} count={cards.length} locked={locked}>
        {t(isProgram ? '节目单' : '提示卡')}
      </Heading>
      <div className="text-card-paper" style={cueDocumentStyle(card)}>
        <RichCueText card={card} />
      </div>
      {!isProgram && <p className="note">{t('提示卡用于演出备忘，不播放音频，顺序播放会自动跳过。')}</p>}
    </>
  )
}
