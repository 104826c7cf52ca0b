import { promisify } from 'node:util'
import koffi from 'koffi'
import { Scope } from '#shared/scope'
import { settledWithin } from '../../../jobs/settled-within'
import { type Address, guid, maker, method, out, releasedWith, succeeded } from './com'

/** Usually it takes some milliseconds. */
const ANSWER_MS = 5_000
const PARTING_MS = 1_000

const ActivateAudioInterfaceAsync = koffi
  .load('mmdevapi.dll')
  .func(
    'int32_t __stdcall ActivateAudioInterfaceAsync(void *device, void *interface, void *settings, void *handler, _Out_ void **operation)',
  )
const callActivate = promisify(ActivateAudioInterfaceAsync.async)
const IUnknown = { QueryInterface: maker(0, 'void *') }
const IActivateAudioInterfaceAsyncOperation = { GetActivateResult: method(3, out('int32_t'), out('void *')) }

/** Asks for something that no device has by itself. Threads of Windows call us meanwhile, so nothing here may block. */
export async function activate(
  scope: Scope,
  device: string,
  wanted: Buffer,
  settings: Address,
): Promise<Address> {
  const asking = new Scope()
  const handler = createHandler()
  const operation: Address[] = [0n]
  const ask = async () => {
    const name = keepForEver(Buffer.from(`${device}\0`, 'utf16le'))
    succeeded(await callActivate(name, keepForEver(wanted), settings, handler.address, operation))
    releasedWith(asking, operation[0]!)
    await handler.told
  }
  try {
    const answer = ask()
    if (!(await settledWithin(answer, ANSWER_MS))) throw new Error('Windows gives no answer')
    await answer
    const code = [0]
    const made: Address[] = [0n]
    IActivateAudioInterfaceAsyncOperation.GetActivateResult(operation[0]!, code, made)
    succeeded(code[0]!)
    return IUnknown.QueryInterface(scope, releasedWith(asking, made[0]!), wanted)
  } finally {
    asking.dispose()
    // A thread that still held it would call into a program that is ending.
    await settledWithin(handler.left(), PARTING_MS)
  }
}

/** Memory that Windows may look at whenever it likes. */
export function keepForEver(content: Buffer): Address {
  const memory: Address = koffi.alloc('uint8_t', content.length)
  koffi.encode(memory, 'uint8_t', content, content.length)
  return memory
}

const QueryInterface = koffi.proto('__stdcall', null, 'int32_t', ['void *', 'void *', 'void *'])
const AddRefOrRelease = koffi.proto('__stdcall', null, 'uint32_t', ['void *'])
const ActivateCompleted = koffi.proto('__stdcall', null, 'int32_t', ['void *', 'void *'])

/** What Windows may take the handler for: an object, one for every thread, and one that hears of the answer. */
const KINDS = [
  '00000000-0000-0000-C000-000000000046',
  '94EA2B94-E9CC-49E0-C0FF-EE64CA8F5B90',
  '41D949AB-9862-444A-80F6-C261334DA5EB',
].map(guid)
const NO_SUCH_INTERFACE = 0x80004002 | 0

/** An object of ours. Like its memory, its methods stay for as long as the program. */
function createHandler() {
  let holders = 0
  let tell = () => {}
  let leave = () => {}
  const told = new Promise<void>((resolve) => {
    tell = resolve
  })
  const methods: bigint[] = [
    koffi.register((self: Address, kind: Address, answer: Address) => {
      const known = KINDS.some((each) => each.equals(koffi.decode(kind, 'uint8_t', each.length)))
      koffi.encode(answer, 'void *', known ? self : null)
      if (known) holders += 1
      return known ? 0 : NO_SUCH_INTERFACE
    }, koffi.pointer(QueryInterface)),
    koffi.register(() => ++holders, koffi.pointer(AddRefOrRelease)),
    koffi.register(() => {
      holders -= 1
      if (holders === 0) leave()
      return holders
    }, koffi.pointer(AddRefOrRelease)),
    koffi.register(() => {
      tell()
      return 0
    }, koffi.pointer(ActivateCompleted)),
  ]
  const table = keepForEver(Buffer.from(new BigUint64Array(methods).buffer))
  return {
    address: keepForEver(Buffer.from(new BigUint64Array([table]).buffer)),
    /** Resolves with the answer. */
    told,
    /** Resolves when nobody holds it any more. */
    left: () =>
      new Promise<void>((resolve) => {
        leave = resolve
        if (holders === 0) resolve()
      }),
  }
}
