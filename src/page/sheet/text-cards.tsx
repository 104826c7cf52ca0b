import { useState } from 'react'
import type { TextTrack } from '#shared/show/records'
import { note } from '#shared/testing/cards'
import { RichCueEditor } from '../editing/text/editor/rich-cue-editor'
import { words } from './words'

const NOTE = note('note', {
  noteText: words(
    '【灯光】追光到位后主持人上场\n全场暗，等待 3 秒 🎬\n\n准备话筒 2 支',
    '【Lights】 host enters after the spot\nBlackout, wait 3 s 🎬\n\nTwo microphones ready',
  ),
  cardColor: '#FFF0D2',
})

const PROGRAM = note('program', {
  kind: 'program',
  noteText: words(
    '19:30 开场音乐\n19:35 主持人致辞\n19:45 童声合唱',
    '19:30 Opening\n19:35 Welcome\n19:45 Children’s choir',
  ),
  programBackground: '#D2DDA8',
  noteFontFamily: 'serif',
  noteTextAlign: 'center',
})

/** The editor of text cards with all its tools, as inspector and programme sheet show it. */
export function TextCards() {
  const [card, setCard] = useState(NOTE)
  const [sheet, setSheet] = useState(PROGRAM)
  return (
    <section className="block wide text-cards">
      <h2>{words('文字卡编辑', 'Text cards')}</h2>
      <div className="panel">
        <RichCueEditor
          track={card}
          quickPhrases
          onUpdate={(patch) => setCard({ ...card, ...patch } as TextTrack)}
          onBackground={(cardColor) => setCard({ ...card, cardColor })}
        />
      </div>
      <div className="panel">
        <RichCueEditor
          expanded
          track={sheet}
          onUpdate={(patch) => setSheet({ ...sheet, ...patch } as TextTrack)}
          onBackground={(programBackground) => setSheet({ ...sheet, programBackground } as TextTrack)}
        />
      </div>
    </section>
  )
}
