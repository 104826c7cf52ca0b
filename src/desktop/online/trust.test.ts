import { generateKeyPairSync } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { OnlineNewsRoutes, picturePath } from '../../../tests/harness/online-news'
import { createFakeHost } from '../host/fake'
import { temporaryFolder } from '../testing/folder'
import { decodeSnapshot } from './announcement'
import { decodeDeveloperInfo } from './developer-info'
import { decodeHelpContent } from './help-content'
import { contentKeys, fingerprint, pinnedContentKeys, type TrustedKeys } from './keys'

const service = new OnlineNewsRoutes()
const [id, pem] = Object.entries(service.keys)[0]!
const keys = pinnedContentKeys(service.keys, { [id]: fingerprint(pem)! })

test('only a key that is pinned is trusted, and only under its own name', () => {
  const rsa = generateKeyPairSync('rsa', { modulusLength: 2048 }).publicKey
  const other = Object.values(new OnlineNewsRoutes().keys)[0]!
  const pinned = { [id]: fingerprint(pem)! }
  const trusted = (configured: unknown) => Object.keys(pinnedContentKeys(configured, pinned))
  expect(trusted({ [id]: pem, more: pem })).toEqual([id])
  expect(trusted({ [id]: other })).toEqual([])
  expect(trusted({ [id]: rsa.export({ type: 'spki', format: 'pem' }) })).toEqual([])
  expect(trusted(null)).toEqual([])
  expect(pinnedContentKeys({ [id]: pem })).toEqual({})
})

test('a development run can bring the keys of its own service; an installed program never does', async () => {
  const file = join(await temporaryFolder(), 'keys.json')
  await writeFile(file, JSON.stringify(service.keys))
  const trusted = (packaged: boolean, enable?: string) => {
    const environment = { OMBRIX_SERVICE_KEYS: file, OMBRIX_ONLINE_ENABLE: enable }
    return Object.keys(contentKeys({ host: createFakeHost({ packaged }).host, environment }))
  }
  expect([trusted(false, '1'), trusted(false), trusted(true, '1')]).toEqual([[id], [], []])
})

const message = {
  id: '0b5e7a52-3b1c-4a52-9f55-1c3b5d8e7a10',
  title: ' News ',
  mode: 'once',
  blocks: [{ type: 'text', text: 'Hello', colour: 'red' }],
}
const picture = { type: 'image', src: picturePath(Buffer.from('x')), alt: '' }
const announce = (patch: object, use: TrustedKeys = keys) =>
  decodeSnapshot(service.sign({ schema: 1, message: { ...message, ...patch } }), use)

test('a signed message is read, without what it doesn’t need', () => {
  expect(announce({ blocks: [...message.blocks, picture], more: 1 })).toEqual({
    ...message,
    blocks: [
      { type: 'text', text: 'Hello' },
      { ...picture, url: '' },
    ],
  })
  expect(decodeSnapshot(service.sign({ schema: 1, message: null }), keys)).toBeNull()
})

test('nothing is parsed before the signature has held', () => {
  const signed = service.sign({ schema: 1, message })
  const changed = Buffer.from(signed.payload, 'base64')
  changed[0] = 0
  const refusal = (envelope: unknown) => {
    try {
      return decodeSnapshot(envelope, keys)
    } catch (error) {
      return (error as Error).message
    }
  }
  expect(refusal({ ...signed, payload: changed.toString('base64') })).toBe('Invalid message signature')
  for (const envelope of [null, [], { ...signed, keyId: 'constructor' }, { ...signed, signature: 7 }]) {
    expect(refusal(envelope)).toBe('Invalid signed snapshot')
  }
  expect(() => announce({}, {})).toThrow('Invalid signed snapshot')
})

test.each([
  ['Invalid message', { id: message.id.toUpperCase() }],
  ['Invalid message', { title: '  ' }],
  ['Invalid message', { blocks: [] }],
  ['Unsupported message block', { blocks: [picture, picture, picture, picture] }],
  ['Unsupported message block', { blocks: [{ type: 'video', src: 'x' }] }],
  ['Unsupported message block', { blocks: [{ ...picture, src: '/../secret.png' }] }],
  ['Unsupported message block', { blocks: [{ type: 'link', label: 'x', url: 'file:///etc' }] }],
  ['Invalid message expiry', { expiresAt: null }],
  ['Invalid message expiry', { expiresAt: '2026-13-45T00:00:00Z' }],
])('%s: %j', (failure, patch) => {
  expect(() => announce(patch)).toThrow(failure)
})

const entry = { id: 'a', kind: 'update', title: ' New ', body: 'a\tb\r\nc' }
const help = (patch: object) =>
  decodeHelpContent(
    service.sign({
      type: 'ombrixlive.help-content',
      schema: 1,
      revision: 1,
      title: 'Help',
      entries: [entry],
      ...patch,
    }),
    keys,
  )

test.each<[string, object]>([
  ['Unsupported help content', { revision: -1 }],
  ['Invalid help text', { title: 'x'.repeat(81) }],
  ['Too many help entries', { entries: Array.from({ length: 13 }, (_, at) => ({ ...entry, id: `${at}` })) }],
  ['Invalid help entry', { entries: [entry, entry] }],
  ['Invalid help text', { entries: [{ ...entry, body: 'a\fb' }] }],
  ['Invalid help date', { entries: [{ ...entry, date: '2026-5-1' }] }],
  ['Invalid help link', { entries: [{ ...entry, url: 'http://a.example', linkLabel: 'x' }] }],
  ['Invalid help text', { entries: [{ ...entry, url: 'https://a.example' }] }],
  ['Invalid version link', { versionLink: { label: 'x', url: 'https://me@a.example' } }],
])('help is refused as a whole: %s', (failure, patch) => {
  expect(() => help(patch)).toThrow(failure)
})

test('help and names are read, with their texts trimmed and their pictures named by their bytes', () => {
  expect(help({ entries: [{ ...entry, date: '' }], title: ` ${'x'.repeat(78)} ` })).toEqual({
    revision: 1,
    title: 'x'.repeat(78),
    entries: [{ ...entry, title: 'New' }],
    versionLink: null,
  })
  const png = Buffer.from('\x89PNG\r\n\x1a\n....', 'latin1').toString('base64')
  const info = (imageDataUrl: string) =>
    decodeDeveloperInfo(
      service.sign({
        ...{ type: 'ombrixlive.developer-info', schema: 1, revision: 2, title: 'Makers', body: '' },
        contact: { title: '', body: 'Write', qrs: [{ imageDataUrl }] },
      }),
      keys,
    )
  expect(info(`data:image/gif;base64,${png}`).contact?.qrs).toEqual([
    { name: '', imageDataUrl: `data:image/png;base64,${png}` },
  ])
  expect(() => info('data:image/png;base64,PHN2Zz4=')).toThrow('Invalid contact picture')
  expect(() => info('https://a.example/x.png')).toThrow('Invalid contact picture')
})
