/*
 * Measures how fast the song service takes a large upload and how much memory that needs. `send`
 * starts a separate process as the phone, which posts zero-effort data to an address; it serves
 * both the real inbox and a bare server that pipes the request into a file. The memory test sends
 * through the same inbox and watches this process.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { expect, test } from 'vitest'
import { openService } from '../../src/desktop/songs/testing/service'
import { temporaryFolder } from '../../src/desktop/testing/folder'
import { compare } from '../harness/bench'

const MIB = 1024 * 1024

/** A phone is another computer: here another process. */
const PHONE = `
const [url, megabytes, authorization] = process.argv.slice(1)
const headers = { authorization, 'content-length': megabytes * ${MIB}, 'x-song-name': 'a.mp3' }
const request = require('node:http').request(url, { method: 'POST', headers }, (response) => {
  response.resume().on('end', () => process.exit(response.statusCode === 201 ? 0 : 1))
})
const part = Buffer.alloc(${MIB}, 7)
require('node:stream').Readable.from((function* () { for (let at = 0; at < megabytes; at++) yield part })()).pipe(request)
`

/** Answers how long the phone took. */
async function send(url: string, megabytes: number, authorization = ''): Promise<number> {
  // With `-e` there is no script path among the arguments, so the address is already at index 1.
  const phone = spawn(process.execPath, ['-e', PHONE, url, `${megabytes}`, authorization], {
    stdio: 'inherit',
  })
  await once(phone, 'spawn')
  const began = performance.now()
  // The phone exits with 0 only on status 201, so a refused upload fails instead of counting as a
  // fast one.
  expect(await once(phone, 'close')).toEqual([0, null])
  return performance.now() - began
}

async function sendToInbox(megabytes: number): Promise<number> {
  const { transfer } = await openService({ isPlaying: () => false })
  // The link carries its key behind the `=` of the hash: `#k=abc` becomes `Bearer abc`.
  const { origin, hash } = new URL((await transfer.open('receive')).receive!.urls[0]!)
  const took = await send(`${origin}/upload`, megabytes, `Bearer ${hash.split('=')[1]}`)
  await transfer.inbox.remove(transfer.inbox.list()[0]!.id)
  await transfer.stop()
  return took
}

async function sendToFile(megabytes: number): Promise<number> {
  const path = join(await temporaryFolder(), 'song')
  const server = createServer(async (request, response) => {
    // The answer waits until the whole body has gone into the file.
    await pipeline(request, createWriteStream(path))
    response.writeHead(201).end()
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const took = await send(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`, megabytes)
  server.close()
  await rm(path)
  return took
}

compare({
  name: 'takes a song of 500 MB from a phone as fast as a bare server that writes it to a file',
  atMost: 1.3,
  ours: () => sendToInbox(500),
  yardstick: () => sendToFile(500),
})

test('a large upload needs no more memory than a small one', async () => {
  const peakOf = async (megabytes: number) => {
    let peak = 0
    const timer = setInterval(() => {
      // Sampled every 10 ms. The phone is a process of its own, so its memory isn't included.
      peak = Math.max(peak, process.memoryUsage().rss)
    }, 10)
    await sendToInbox(megabytes)
    clearInterval(timer)
    return peak / MIB
  }
  const small = await peakOf(50)
  const large = await peakOf(500)
  console.log(`${small.toFixed(0)} MB with an upload of 50 MB, ${large.toFixed(0)} MB with one of 500`)
  // The uploads differ by 450 MB; keeping the body in memory would go far past 60.
  expect(large - small).toBeLessThan(60)
})
