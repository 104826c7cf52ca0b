import { ignoreInterrupt } from '../../system/own-group'
import { askToBeOnTime } from './on-time'
import { systemPorts } from './ports'
import { serve } from './serve'

// A program of its own: its clock must not wait for what else the player does.
ignoreInterrupt()
void askToBeOnTime()
serve(systemPorts(process.platform))
