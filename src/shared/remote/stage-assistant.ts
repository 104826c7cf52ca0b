/*
 * Rebuilds the last cue sent to the assistants, and their receipts, from loosely typed input. The
 * delivery is cleaned first because its `sentAt` decides which receipts belong to it.
 */
import { cleanAssistantName, isAssistantId, type StageAssistantAcknowledgement } from '../stage/assistant'
import { isRecord } from '../values'
import { isCount, listOf } from './fields'
import type { PhoneDelivery, PhoneStageAssistant } from './records'
import { cleanTextCues } from './text-cues'

const MAX_RECEIPTS = 128

/** The last cue to the assistants with its receipts; nothing for what is no record. */
export function cleanStageAssistant(value: unknown): PhoneStageAssistant | undefined {
  if (!isRecord(value)) return undefined
  const cue = cleanDelivery(value.cue)
  return { cue, acknowledgements: cue ? cleanReceipts(value.acknowledgements, cue.sentAt) : [] }
}

function cleanDelivery(value: unknown): PhoneDelivery | null {
  if (!isRecord(value) || !isAssistantId(value.deliveryId) || !isCount(value.sentAt)) return null
  const { deliveryId, sentAt } = value
  // A list that isn't empty takes precedence over the single cue.
  const given = Array.isArray(value.cues) && value.cues.length > 0 ? value.cues : [value.cue]
  const cues = cleanTextCues(given).filter(({ kind }) => kind === 'note')
  const [cue] = cues
  if (!cue) return null
  // `cue` is the first note that survived, which need not be the first one given.
  return { deliveryId, sentAt, cue, ...(cues.length > 1 && { cues }) }
}

function cleanReceipts(value: unknown, sentAt: number): StageAssistantAcknowledgement[] {
  const receipts = new Map<string, StageAssistantAcknowledgement>()
  for (const entry of listOf(value, MAX_RECEIPTS)) {
    if (!isRecord(entry) || !isAssistantId(entry.clientId) || receipts.has(entry.clientId)) continue
    const { clientId, receivedAt } = entry
    const name = cleanAssistantName(entry.name)
    // A receipt refused here isn't remembered, so a later valid one from the same client still
    // counts; after that, the first one stays.
    if (name === '' || !isCount(receivedAt) || receivedAt < sentAt) continue
    receipts.set(clientId, { clientId, name, receivedAt })
  }
  return [...receipts.values()]
}
