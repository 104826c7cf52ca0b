import { askForFineTimers } from './fine-timers'
import { systemPorts } from './ports'
import { serve } from './serve'

// A program of its own: its clock must not wait for what else the player does.
void askForFineTimers()
serve(systemPorts(process.platform))
