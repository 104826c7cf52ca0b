import { ask } from '../../../system/system-programs'
import type { SystemSound } from '../system-sound'
import { hearMonitor } from './monitor-sound'
import { listMonitors } from './outputs'

/** By the tools of the sound server. */
export const systemSound: SystemSound = {
  async listOutputs() {
    const monitors = await listMonitors(ask)
    return monitors.map((each) => ({ ...each, hear: (listener, stop) => hearMonitor(each, listener, stop) }))
  },
}
