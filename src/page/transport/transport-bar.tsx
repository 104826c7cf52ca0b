/*
 * Puts the summary, the commands with the waveform, and the clock with the output into one
 * section. The parts read the player themselves; only the platform is handed down, for showing
 * shortcuts.
 */
import './transport-bar.css'
import { CLASS } from '../marks'
import { useDerived } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { StageCommands } from './stage-commands'
import { StageSummary } from './stage-summary'
import { StageClock, StageOutput } from './stage-values'
import { StageWaveController } from './wave/stage-wave-controller'

/** What sounds, how long it still lasts, what comes next, and the hand on all of it. */
export function TransportBar({ platform }: { platform: string }) {
  // The value is not used: the call draws the bar again when preferences change, so its label
  // passes through t anew.
  useUiPreferences()
  const bus = useDerived((derived) => derived.transport().bus)
  return (
    <section className={CLASS.transport} data-bus={bus} aria-label={t('顶部现场播放控制')}>
      <StageSummary />
      <div className="stage-centre">
        <StageCommands platform={platform} />
        <StageWaveController />
      </div>
      <div className="stage-values">
        <StageClock />
        <StageOutput />
      </div>
    </section>
  )
}
