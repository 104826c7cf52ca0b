import type { SystemSound } from '../system-sound'
import { hearClient } from './hear-client'
import { openAllBut, openOutput } from './open-client'
import { listDevices } from './outputs'

/** By Windows' own sound interface. */
export const systemSound: SystemSound = {
  listOutputs: async () =>
    listDevices().map((each) => ({
      ...each,
      hear: (listener, stop) => hearClient((scope) => openOutput(scope, each.uid), listener, stop),
    })),
  allBut: (program) => ({
    name: '',
    hear: (listener, stop) => hearClient((scope) => openAllBut(scope, program), listener, stop),
  }),
}
