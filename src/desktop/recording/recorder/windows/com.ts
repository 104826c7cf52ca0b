import koffi from 'koffi'
import type { Scope } from '#shared/scope'
import { refusalWords } from './refusal-words'

/** Where something of Windows lies: an object, or plain memory. */
export type Address = bigint
type Type = Parameters<typeof koffi.sizeof>[0]

const POINTER = 'void *'
const POINTER_BYTES = 8
const RELEASE = 2

/** Windows refused something, or what it concerned is gone. */
export class WindowsFailure extends Error {
  constructor(readonly code: number) {
    super(refusalWords(code >>> 0))
  }
}

/** Takes what nearly every function answers: a negative number is a failure. */
export function succeeded(code: number): void {
  if (code < 0) throw new WindowsFailure(code)
}

/** An identifier as it lies in memory. */
export function guid(text: string): Buffer {
  const [first, second, third, ...rest] = text.split('-')
  const head = Buffer.alloc(8)
  head.writeUInt32LE(Number.parseInt(first!, 16), 0)
  head.writeUInt16LE(Number.parseInt(second!, 16), 4)
  head.writeUInt16LE(Number.parseInt(third!, 16), 6)
  return Buffer.concat([head, Buffer.from(rest.join(''), 'hex')])
}

/** An object begins with the address of its table of methods. */
const findMethod = (object: Address, place: number): Address =>
  koffi.decode(koffi.decode(object, POINTER), place * POINTER_BYTES, POINTER)

/** A method of an interface, by its place in the table. */
export function method(place: number, ...parameters: Type[]) {
  const type = koffi.proto('__stdcall', null, 'int32_t', [POINTER, ...parameters])
  return (object: Address, ...given: unknown[]): void =>
    succeeded(koffi.call(findMethod(object, place), type, object, ...given))
}

/** A parameter in which a method leaves something. */
export const out = (type: Type) => koffi.out(koffi.pointer(type))

/** A method that answers in its last parameter. */
export function question<Answer>(place: number, answer: Type, ...parameters: Type[]) {
  const ask = method(place, ...parameters, out(answer))
  return (object: Address, ...given: unknown[]): Answer => {
    const answered: Answer[] = [null as Answer]
    ask(object, ...given, answered)
    return answered[0]!
  }
}

/** A method that answers with another object, which is released with the scope. */
export function maker(place: number, ...parameters: Type[]) {
  const make = question<Address>(place, POINTER, ...parameters)
  return (scope: Scope, object: Address, ...given: unknown[]): Address =>
    releasedWith(scope, make(object, ...given))
}

const Release = koffi.proto('__stdcall', null, 'uint32_t', [POINTER])

export function releasedWith(scope: Scope, object: Address): Address {
  scope.add(() => koffi.call(findMethod(object, RELEASE), Release, object))
  return object
}
