import type { MonitorNotice } from '#shared/stage/notice'
import { ProSpectrum } from '../../audio/meters/pro-spectrum'
import { useOutputFx } from '../../effects/use-output-fx'
import { usePlayer } from '../../player/use-player'
import { MonitorNoticeSurface } from '../notice/notice-surface'
import { BoardCards } from './cards-section'
import type { BoardChoices } from './choices'
import { BoardClock } from './clock'
import type { MonitorSnapshot } from './snapshot'
import { BoardWave } from './wave'

interface MonitorAreaProps {
  snapshot: MonitorSnapshot
  choices: BoardChoices
  /** Something is heard. */
  sounds: boolean
  notice: MonitorNotice | null
  onDismissNotice: () => void
}

/** The card, its clocks and its waveform: what a board shows unless somebody wants lyrics or notes. */
export function MonitorArea({ snapshot, choices, sounds, notice, onDismissNotice }: MonitorAreaProps) {
  const { effects, engine } = usePlayer()
  const { spectrum } = useOutputFx()
  const { largeClock, smallClock, precise } = choices
  return (
    <>
      <BoardCards snapshot={snapshot} details={choices.details} />
      <section className="board-clocks">
        <BoardClock kind={largeClock} large precise={precise} />
        {smallClock !== 'hidden' && <BoardClock kind={smallClock} precise={precise} />}
      </section>
      <section className="board-wave-area" data-covered={notice !== null}>
        <BoardWave track={snapshot.track} />
        <MonitorNoticeSurface notice={notice} onDismiss={onDismissNotice} />
      </section>
      {choices.spectrum && (
        <ProSpectrum
          compact
          engine={engine}
          active={sounds}
          enabled={spectrum.enabled}
          onEnabledChange={(enabled) => effects.changeOutputFx((fx) => ({ ...fx, spectrum: { enabled } }))}
        />
      )}
    </>
  )
}
