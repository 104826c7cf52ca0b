import '../shared/theme/tokens.css'
import './theme/ground.css'
// Of the splash and what it consists of.
import './shell/startup-splash.css'
import './controls/badge.css'
import './controls/icon.css'
import './controls/progress.css'
import { loadTypefaces } from './theme/typefaces'

/** A window that can't be seen draws nothing. */
const LONGEST_WAIT_MS = 200

// The splash comes with the document. Making the player would hold it up, so that is done behind it.
const drawn = new Promise<void>((resolve) => {
  requestAnimationFrame(() => setTimeout(resolve))
  setTimeout(resolve, LONGEST_WAIT_MS)
})
void drawn.then(() => {
  loadTypefaces(document)
  return import('./main')
})
