import { setFlag } from '../common/dom'
import { isConnected, type RemotePage } from './page'

type Control = HTMLButtonElement | HTMLSelectElement | HTMLInputElement

/** A control that sends commands: out of use without a computer, and for the moment in which one is answered. */
export function enable(
  control: Control,
  { view }: RemotePage,
  isUsable: boolean,
  isPending = view.sending,
): void {
  const isAvailable = isConnected(view) && isUsable
  control.disabled = !isAvailable || isPending
  setFlag(control, 'pending', isAvailable && isPending)
}
