import type { PlayerCore } from './core'
import type { UpkeepOps } from './ops'

export function createWaveformUpkeep(_core: PlayerCore): Pick<UpkeepOps, 'wakeWaveformRecovery'> {
  return { wakeWaveformRecovery() {} }
}
