import { networkInterfaces } from 'node:os'
import { readIPv4Interfaces } from '../../src/desktop/lan/addresses/interfaces'

/** Phones need an address of this machine that is not its loopback. */
export const hasNetwork = readIPv4Interfaces(networkInterfaces()).length > 0
if (!hasNetwork) console.warn('This machine has no network: what phones do is not tried.')
