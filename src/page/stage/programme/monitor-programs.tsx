import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ProgramTrack } from '#shared/show/records'
import './monitor-programs.css'
import { twoDigits } from '#shared/text/time'
import { Button } from '../../controls/button'
import { Dialog } from '../../controls/surfaces/dialog'
import { cueDocumentStyle } from '../../editing/text/cue-style'
import { RichCueText } from '../../editing/text/rich-cue-text'
import { useDerived } from '../../player/use-player'
import { t } from '../../text/i18n'

const nameOf = (program: ProgramTrack) => program.programName || program.title || t('未命名节目单')

/** The running orders of the open show, to be read on a board, which they fill. Nothing of the show is touched by it. */
export function MonitorPrograms({ onClose }: { onClose: () => void }) {
  const tracks = useDerived((derived) => derived.activeProject())?.tracks
  const programs = useMemo(() => tracks?.filter((card) => card.kind === 'program') ?? [], [tracks])
  const [chosen, setChosen] = useState<string | null>(() => (programs.length === 1 ? programs[0]!.id : null))
  const program = programs.find(({ id }) => id === chosen)
  return (
    <Dialog
      className="monitor-programs"
      eyebrow="OMBRIXLIVE PRO"
      title={t('节目单')}
      closeLabel={t('关闭节目单')}
      onClose={onClose}
    >
      {program ? <Reader program={program} /> : <Choice programs={programs} onChoose={setChosen} />}
      <footer>
        {program && programs.length > 1 && <Button onClick={() => setChosen(null)}>{t('选择节目单')}</Button>}
        <span className="soft">{t('只读查看')}</span>
        <span className="soft">
          <kbd>ESC</kbd> {t('关闭节目单')}
        </span>
      </footer>
    </Dialog>
  )
}

interface ChoiceProps {
  programs: readonly ProgramTrack[]
  onChoose: (id: string) => void
}

function Choice({ programs, onChoose }: ChoiceProps) {
  if (programs.length === 0) return <p className="dialog-body">{t('当前演出还没有节目单。')}</p>
  return (
    <div className="dialog-body">
      <p className="soft">{t('选择节目单')}</p>
      {programs.map((program, at) => (
        <Button key={program.id} onClick={() => onChoose(program.id)}>
          {`${twoDigits(at + 1)}  ${nameOf(program)} ↗`}
        </Button>
      ))}
    </div>
  )
}

function Reader({ program }: { program: ProgramTrack }) {
  const reader = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another programme is read from its top
  useLayoutEffect(() => {
    reader.current!.scrollTop = 0
  }, [program.id])
  return (
    <article
      ref={reader}
      className="document slim-bar"
      data-monitor-program-document=""
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it
      tabIndex={0}
      style={cueDocumentStyle(program)}
    >
      <h2>{nameOf(program)}</h2>
      <hr />
      {program.noteText ? <RichCueText card={program} /> : <p>{t('这份内容暂时是空的。')}</p>}
    </article>
  )
}
