/*
 * Times the packing and the import of about 2 GB of music beside tar and gzip, and checks that ten
 * times the music takes hardly more memory. The setup writes the media and keeps a list of them,
 * from which an export takes as many as it is asked for. The parts run in order: the package and
 * the archive written by the first comparison are what the second one reads.
 */
import { type ChildProcess, execFile, fork } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { inThisProcess } from '../../src/desktop/foreign/testing'
import { openLibrary } from '../../src/desktop/media/testing/library'
import { runShowExportTask } from '../../src/desktop/packages/export/export-task'
import type { MediaSnapshot } from '../../src/desktop/packages/export/media-list'
import { importShowPackage } from '../../src/desktop/packages/format/read-package'
import { ShowTempCleanup } from '../../src/desktop/packages/format/scratch-folders'
import { storeMedia } from '../../src/desktop/packages/import/store-media'
import { show, song } from '../../src/shared/testing/cards'
import { buildFolder } from '../../tools/places.mjs'
import { compare } from '../harness/bench'

const run = promisify(execFile)
const MB = 1024 ** 2
const FILE_BYTES = 50 * MB
/**
 * 40 files of 50 MB make 2,000 MB, and a tenth of them are 4 files with 200 MB.
 */
const FILES = 40

// The helpers for media ask for less.
vi.setConfig({ testTimeout: 600_000 })

let folder: string
/** What the store knows of the files, the first ones being a tenth of all. */
const entries: [string, MediaSnapshot[string]][] = []
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'packing-'))
  await mkdir(join(folder, 'media'))
  for (let at = 0; at < FILES; at += 1) {
    // Odd files are pure random bytes, which can't be compressed, as with music that is compressed
    // already; even ones are samples that leave something to gain. The first four hold two of
    // each, so the small run has the same mixture as the large one.
    const [bytes, extension] = at % 2 ? [randomBytes(FILE_BYTES), 'mp3'] : [samples(at), 'wav']
    // The id is the hash of the content and also gives the stored file its name.
    const id = createHash('sha256').update(bytes).digest('hex')
    const storedName = `${id}.${extension}`
    await writeFile(join(folder, 'media', storedName), bytes)
    entries.push([id, { id, storedName, sourceName: `${at}.${extension}` }])
  }
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/** As a recording has them: a tone that moves, and noise in the lower bits. */
function samples(seed: number): Buffer {
  const bytes = randomBytes(FILE_BYTES)
  for (let at = 0; at < FILE_BYTES; at += 2) {
    const tone = Math.sin(at / (90 + seed)) * Math.sin(at / 70_000) * 20_000
    // The random byte is read before it is overwritten, and less 128 it gives noise from -128 to
    // 127. With a tone of at most 20,000 either way, the sum stays well inside 16 bits.
    bytes.writeInt16LE(Math.round(tone + bytes[at]! - 128), at)
  }
  return bytes
}

const packed = () => join(folder, 'a.ombrix')

function exportFiles(count: number, started = (_: ChildProcess) => {}) {
  const files = entries.slice(0, count)
  const cards = files.map(([mediaId]) => song(mediaId, { mediaId }))
  return runShowExportTask({
    foreign: inThisProcess,
    projectJson: JSON.stringify({ projects: [show(cards)], general: {} }),
    targetPath: packed(),
    mediaRoot: join(folder, 'media'),
    mediaEntries: Object.fromEntries(files),
    content: { outputFx: null, schedule: null },
    locale: 'zh',
    // Starts the worker from the build folder, so the desktop code has to be built before. The
    // caller gets the process at once and can listen before a result arrives.
    launch() {
      const worker = fork(join(buildFolder, 'desktop', 'export-worker.js'))
      started(worker)
      return worker
    },
    signal: new AbortController().signal,
    onProgress() {},
    onCommit() {},
  })
}

async function importFiles(): Promise<void> {
  const { library, folder: data } = await openLibrary()
  // An error in the cleanup is thrown, so that it isn't passed over in silence.
  const onCleanupError = (error: unknown) => {
    throw error
  }
  const scratch = new ShowTempCleanup(join(data, 'temp'))
  const { mediaFiles, cleanup } = await importShowPackage(packed(), {
    ...{ foreign: inThisProcess, scratch, onCleanupError },
  })
  const work = { signal: new AbortController().signal, onProgress() {} }
  // The files have to be in the store before cleanup is called, and the whole data folder goes
  // last, as the scratch folder lies in it.
  await storeMedia(library.tools, mediaFiles, work)
  await cleanup()
  await rm(data, { recursive: true })
}

compare({
  name: '2 GB of music packed, beside tar and gzip',
  atMost: 0.5,
  rounds: 1,
  warmUp: false,
  ours: () => exportFiles(FILES),
  yardstick: () => run('sh', ['-c', `tar -c -C "${folder}" media | gzip -1 > "${folder}/b.tgz"`]),
})

compare({
  name: '2 GB of music brought into the store, beside tar',
  atMost: 2.5,
  rounds: 1,
  warmUp: false,
  ours: importFiles,
  async yardstick() {
    const target = join(folder, 'unpacked')
    await mkdir(target)
    // Only the unpacking is timed. The folder is made before and removed after, since mkdir would
    // fail on one that still exists.
    const from = performance.now()
    await run('tar', ['-xzf', `${folder}/b.tgz`, '-C', target])
    const took = performance.now() - from
    await rm(target, { recursive: true })
    return took
  },
})

test('ten times the music takes no more memory', async () => {
  const worker = async (count: number) => {
    let peak = 0
    await exportFiles(count, (child) => {
      child.on('message', ({ type }: { type: string }) => {
        if (type !== 'result') return
        // VmHWM is the highest memory the worker has held, in kB. It is read when the result
        // arrives, because the entry in /proc is gone once the process has ended.
        const status = readFileSync(`/proc/${child.pid}/status`, 'utf8')
        peak = Number(/VmHWM:\s+(\d+)/.exec(status)![1]) / 1024
      })
    })
    return peak
  }
  const importing = async () => {
    let peak = 0
    // Here the import runs in this process, so its memory is sampled every 20 ms and the highest
    // value kept.
    const timer = setInterval(() => {
      peak = Math.max(peak, process.memoryUsage.rss() / MB)
    }, 20)
    await importFiles()
    clearInterval(timer)
    return peak
  }
  // The order counts: each import reads the package that the export just before it has written.
  // The small pair also comes first, so memory kept from the large one can't raise its figures.
  const small = [await worker(FILES / 10), await importing()]
  const large = [await worker(FILES), await importing()]
  const [export_, import_] = [0, 1].map((at) => `${small[at]!.toFixed()} and ${large[at]!.toFixed()} MB`)
  console.log(`Memory for 200 MB and 2 GB: ${export_} of the worker, ${import_} of the importing process`)
  // Index 0 is the worker and 1 the importing process. If the small run took 150 MB, the large one
  // has to stay below 210.
  for (const [at, peak] of large.entries()) expect(peak).toBeLessThan(small[at]! + 60)
})
