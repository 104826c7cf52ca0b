import koffi from 'koffi'
import type { Scope } from '#shared/scope'
import { type Address, releasedWith, succeeded } from './com'

/** An object may work in this program or in another one, as Windows likes. */
export const ANYWHERE = 23

const ole32 = koffi.load('ole32.dll')
const CoInitializeEx = ole32.func('int32_t __stdcall CoInitializeEx(void *reserved, uint32_t threads)')
const CoTaskMemFree = ole32.func('void __stdcall CoTaskMemFree(void *memory)')
const CoCreateInstance = ole32.func(
  'int32_t __stdcall CoCreateInstance(void *kind, void *outer, uint32_t where, void *interface, _Out_ void **made)',
)
const PropVariantClear = ole32.func('int32_t __stdcall PropVariantClear(void *value)')

succeeded(CoInitializeEx(null, 0))

/** The first object, from which all others come. */
export function create(scope: Scope, kind: Buffer, wanted: Buffer): Address {
  const made: Address[] = [0n]
  succeeded(CoCreateInstance(kind, null, ANYWHERE, wanted, made))
  return releasedWith(scope, made[0]!)
}

/** Reads what Windows has left in memory for whoever asked, and frees it. */
export function take<Content>(memory: Address, read: (memory: Address) => Content): Content {
  try {
    return read(memory)
  } finally {
    CoTaskMemFree(memory)
  }
}

/** Reads a text that Windows writes into the value it is given; empty for anything else. */
export function takeText(write: (value: Buffer) => void): string {
  const value = Buffer.alloc(24)
  try {
    write(value)
    return value.readUInt16LE(0) === TEXT ? koffi.decode.string16(value.readBigUInt64LE(8)) : ''
  } finally {
    PropVariantClear(value)
  }
}
const TEXT = 31
