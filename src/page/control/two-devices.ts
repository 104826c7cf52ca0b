import type { PageEnv } from '../env'
import type { KeyboardCommands } from '../keyboard/commands'

/** No single hand gets from the keys to a pad so quickly: two hands have meant the same. */
const TOGETHER_MS = 100

/** What undoes or overdoes itself when it is done twice: a song would be skipped, a pause ended again. */
const ONCE = ['onEnter', 'onSpace', 'onPrevious', 'onNext', 'onToggleSequence', 'onDuck'] as const

/** The commands for the keys and for pads. One that comes from both at the same moment is carried out once. */
export function forTwoDevices({ now }: Pick<PageEnv, 'now'>, commands: KeyboardCommands) {
  let newest = { name: '', device: '', at: 0 }

  function from(device: 'keys' | 'pads'): KeyboardCommands {
    const own = { ...commands }
    for (const name of ONCE) {
      own[name] = () => {
        const isDone = newest.name === name && newest.device !== device && now() - newest.at < TOGETHER_MS
        newest = { name: isDone ? '' : name, device, at: now() }
        if (!isDone) commands[name]()
      }
    }
    return own
  }
  return { keys: from('keys'), pads: from('pads') }
}
