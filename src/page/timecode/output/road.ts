import type { ProControlConfig } from '#shared/control/config'
import type { Scope } from '#shared/scope'
import type { ResolvedTimecode } from '#shared/timecode/policy'
import type { EngineHost } from '../../audio/outputs/open-context'
import type { Control } from '../../control/control'
import type { Player } from '../../player/player'
import type { OutputPlan } from './planner'

export interface OutputStep extends OutputPlan {
  readonly trackId: string | null
  readonly policy: ResolvedTimecode
}

/** One of the ways on which timecode leaves the computer. It ends with the scope in which it was opened. */
export interface OutputRoad {
  /** Comes every 10 ms, also while nothing runs. What it throws ends the output. */
  step(step: OutputStep): void
  /** What a signal on this road has before it, in seconds. */
  latency?(): number
  /** The start timecode is being changed; nothing leaves meanwhile. */
  switching?(): boolean
}

export interface RoadOptions {
  readonly player: Player
  readonly host: EngineHost
  readonly control: Pick<Control, 'connect'>
  /** As it was when the output was switched on. */
  readonly config: ProControlConfig
  /** The timecode at the IN point of the card that leads now, or null when that takes no part. */
  readonly offset: number | null
  readonly scope: Scope
  /** Ends the output, in words. */
  readonly fail: (message: string) => void
}
