import { type RefObject, useEffect, useRef } from 'react'
import type { ProgramTrack, TextTrack } from '#shared/show/records'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { byMark, MARK } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { NOTE_BACKGROUND_PRESETS } from '../colors/color-palette'
import { ColorPopover } from '../colors/color-popover'
import { RichCueEditor } from '../text/editor/rich-cue-editor'
import { type CardEdits, createCardEdits } from './card-edits'
import { Heading } from './heading'
import type { Inspected } from './inspector'
import { ProgramNameField } from './program-name-field'
import './text-card.css'

interface TextCardProps extends Inspected {
  readonly card: TextTrack
}

/** The inspector's face for notes and programme sheets: their text is the largest thing in it. */
export function TextCard({ card, cards, category, locked, pinned }: TextCardProps) {
  const { ops } = usePlayer()
  const edits = createCardEdits(ops, card, cards)
  const isProgram = card.kind === 'program'
  const panel = useRef<HTMLDivElement>(null)
  useFocusWhenOpened(card, locked, panel)
  return (
    <div ref={panel} className="text-card slim-bar">
      <Heading category={category} count={cards.length} locked={locked}>
        {t(isProgram ? '节目单' : '提示卡')}
      </Heading>
      {isProgram && <ProgramName card={card} edits={edits} locked={locked} />}
      <RichCueEditor
        track={card}
        disabled={locked}
        onUpdate={(patch) => edits.updatePrimarySelected({ ...patch, noteContentVersion: 1 })}
        {...(isProgram
          ? { expanded: true, bodyOnly: true }
          : { quickPhrases: true, onBackground: (cardColor) => edits.updateSelected({ cardColor }) })}
      />
      {!isProgram && <p className="note">{t('提示卡用于演出备忘，不播放音频，顺序播放会自动跳过。')}</p>}
      {pinned && (
        <p className="note row">
          <Icon name="lock" />
          {t('已固定 · 可滚动查看')}
        </p>
      )}
      {isProgram && (
        <div className="panel-foot">
          <Button icon="open" onClick={() => ops.openTextCard(card)}>
            {t(locked ? '查看节目单' : '打开节目单编辑')}
          </Button>
        </div>
      )}
    </div>
  )
}

/** A card that was opened is written in; one that was only selected leaves the keys with the show. */
function useFocusWhenOpened({ id }: TextTrack, locked: boolean, panel: RefObject<HTMLElement | null>): void {
  const { openedText } = usePlayer().editing
  const opened = useObservable(openedText)
  useEffect(() => {
    if (opened !== id) return
    openedText.set(null)
    // What can only be read has no use for the keys.
    if (!locked) panel.current?.querySelector<HTMLElement>(byMark(MARK.noteEditor))?.focus()
  }, [opened, openedText, id, locked, panel])
}

function ProgramName({ card, edits, locked }: { card: ProgramTrack; edits: CardEdits; locked: boolean }) {
  return (
    <div className="row program-name">
      <ProgramNameField
        card={card}
        disabled={locked}
        onChange={(programName) => edits.updateSelectedPrograms({ programName })}
      />
      <ColorPopover
        label="节目单卡片颜色"
        presets={NOTE_BACKGROUND_PRESETS}
        value={card.cardColor}
        disabled={locked}
        onChange={(cardColor) => edits.updateSelected({ cardColor })}
      />
    </div>
  )
}
