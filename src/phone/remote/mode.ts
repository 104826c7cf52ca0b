import { kept } from '../common/storage'
import type { Mode } from './page'

const KEY = 'ombrix-remote-mode'

export const readMode = (): Mode => (kept.read(KEY) === 'prompt' ? 'prompt' : 'control')
export const keepMode = (mode: Mode): void => kept.write(KEY, mode)
