import type { MidiBinding } from '#shared/control/bindings'
import type { MidiMessage } from '#shared/control/messages'

const KINDS = { cc: 'CC', note: 'Note', pitchbend: 'Pitch Bend' } as const

/** As on the devices themselves, in every language. */
export const messageText = ({ channel, kind, number, value }: MidiMessage) =>
  kind === 'pitchbend'
    ? `CH ${channel} · Pitch Bend · ${value} / 16383`
    : `CH ${channel} · ${KINDS[kind]} ${number} · ${value}`

export const bindingText = ({ channel, kind, number }: MidiBinding) =>
  `CH ${channel} · ${kind === 'pitchbend' ? 'Pitch Bend · 14 bit' : `${KINDS[kind]} ${number}`}`
