import { type Observable, observable } from '#shared/observable'
import {
  assistantName,
  cuesToDeliver,
  isAssistantId,
  MAX_ACKNOWLEDGEMENTS,
  NO_DELIVERY,
  type StageAssistantState,
} from '#shared/stage/assistant'
import type { RemoteTextCue } from '#shared/stage/text-cues'

interface Confirmation {
  readonly deliveryId: string
  readonly clientId: string
  readonly name: string
}

/** What the people behind the stage were sent, and who has read it. One delivery at a time. */
export class StageAssistantStore {
  readonly #state = observable(NO_DELIVERY)
  readonly #now: () => number

  constructor(now: () => number) {
    this.#now = now
  }

  get state(): Observable<StageAssistantState> {
    return this.#state
  }

  /** Fails with words when nothing can be sent; what was sent before stays then. */
  send(cues: readonly RemoteTextCue[]): void {
    const kept = cuesToDeliver(cues)
    const cue = { deliveryId: crypto.randomUUID(), sentAt: this.#now(), cue: kept[0]!, cues: kept }
    this.#state.set({ cue, acknowledgements: [] })
  }

  /** False when this phone has confirmed already; fails with words for whoever confirms. */
  acknowledge({ deliveryId, clientId, name }: Confirmation): boolean {
    const { cue, acknowledgements } = this.#state.get()
    if (!cue || cue.deliveryId !== deliveryId) throw new Error('提示已更新，请查看最新内容后确认')
    const said = assistantName(name)
    if (!isAssistantId(clientId) || said === null) throw new Error('请填写有效的台助称呼')
    if (acknowledgements.some((known) => known.clientId === clientId)) return false
    if (acknowledgements.length >= MAX_ACKNOWLEDGEMENTS) throw new Error('本条提示的确认人数已达上限')
    const acknowledgement = { clientId, name: said, receivedAt: this.#now() }
    this.#state.set({ cue, acknowledgements: [...acknowledgements, acknowledgement] })
    return true
  }

  readonly clear = (): void => this.#state.set(NO_DELIVERY)
}
