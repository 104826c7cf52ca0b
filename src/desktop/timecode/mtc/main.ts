import { askToBeOnTime } from '../../system/on-time'
import { systemPorts } from './ports'
import { serve } from './serve'

// A program of its own: its clock must not wait for what else the player does.
void askToBeOnTime()
serve(systemPorts(process.platform))
