import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { onlineOperations } from './operations'

export function onlineSubject(context: DesktopContext): Subject {
  return { operations: onlineOperations(context) }
}
