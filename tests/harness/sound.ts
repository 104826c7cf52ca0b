import { execFile } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { type Running, start, untilFile } from './processes'

const run = promisify(execFile)

export type Output = 'main' | 'monitor'

/** The two outputs that the browser sees, by the names shown to the operator. */
export const OUTPUT_LABELS: Record<Output, string> = { main: 'Main hall', monitor: 'Side of stage' }

export const RATE = 48_000

/** By these names the browser lists what comes in, with `oneClock`. */
export const INPUT_LABEL = 'Timecode cable'

export interface SoundOptions {
  /**
   * Both outputs are pairs of one device, so that a recording holds them side by side; and an input brings in
   * whatever the second one plays.
   */
  oneClock?: boolean
}

export interface SoundServer {
  readonly environment: Record<string, string>
  /** Records what an output plays from now on: both channels, as numbers from -1 to 1. */
  record(output: Output, seconds: number): Promise<Recording>
  /** With `oneClock`: records both outputs at once, and answers their left channels. */
  recordBoth(seconds: number): Promise<Record<Output, Float32Array>>
  /** Plays a signal into an output, from another program; ends with it, or when stopped. */
  play(output: Output, signal: Float32Array): Running
  /** Takes an output away, as when its cable is pulled. */
  unplug(output: Output): Promise<void>
  /** Ends and starts anew, as after a crash. */
  restart(): Promise<void>
  end(): Promise<void>
}

/** A private sound server with two silent outputs whose sound can be recorded. */
export async function openSoundServer({ oneClock = false }: SoundOptions = {}): Promise<SoundServer> {
  const folder = await mkdtemp(join(tmpdir(), 'sound-'))
  const socket = join(folder, 'native')
  const settings = join(folder, 'daemon.conf')
  // One rate from the browser to the recording: a test can compare samples.
  await writeFile(settings, `default-sample-rate = ${RATE}\n`)
  const environment = {
    PULSE_SERVER: `unix:${socket}`,
    PULSE_CONFIG: settings,
    XDG_RUNTIME_DIR: folder,
    HOME: folder,
  }
  const modules = oneClock ? pairsOfOneDevice() : separateOutputs()
  const open = async () => {
    const running = start(
      'pulseaudio',
      [
        ...['-n', '--daemonize=no', '--exit-idle-time=-1', '--use-pid-file=no', '--disable-shm=yes'],
        ...['-L', `module-native-protocol-unix socket=${socket} auth-anonymous=1`],
        ...modules.flatMap((module) => ['-L', module]),
      ],
      // On a desktop's own bus there may be one already, and this one would end at once.
      { env: { ...process.env, ...environment, DBUS_SESSION_BUS_ADDRESS: undefined } },
    )
    await untilFile(socket)
    return running
  }
  let server = await open()
  return {
    environment,
    async record(output, seconds) {
      const bytes = Math.round(seconds * RATE) * 4
      const { stdout } = await run(
        'sh',
        [
          '-c',
          `parec --device=${output}.monitor --format=s16le --rate=${RATE} --channels=2 --latency-msec=20 | head -c ${bytes}`,
        ],
        { encoding: 'buffer', maxBuffer: bytes + 1, env: { ...process.env, ...environment } },
      )
      return new Recording(new Int16Array(stdout.buffer, stdout.byteOffset, stdout.length >> 1))
    },
    async recordBoth(seconds) {
      const bytes = Math.round(seconds * RATE) * 8
      // Else the server would mix the pairs.
      const command = `parec --device=clock.monitor --format=s16le --rate=${RATE} --channels=4 --channel-map=${CHANNELS} --no-remap --latency-msec=20 | head -c ${bytes}`
      const { stdout } = await run('sh', ['-c', command], {
        ...{ encoding: 'buffer', maxBuffer: bytes + 1, env: { ...process.env, ...environment } },
      })
      const samples = new Int16Array(stdout.buffer, stdout.byteOffset, stdout.length >> 1)
      const channel = (first: number) =>
        Float32Array.from({ length: samples.length >> 2 }, (_, at) => samples[4 * at + first]! / 32_768)
      return { main: channel(0), monitor: channel(2) }
    },
    play(output, signal) {
      const player = start(
        'pacat',
        [
          '--playback',
          `--device=${output}`,
          '--format=float32le',
          `--rate=${RATE}`,
          '--channels=1',
          '--latency-msec=20',
        ],
        { stdio: ['pipe', 'ignore', 'ignore'], env: { ...process.env, ...environment } },
      )
      player.child.stdin!.on('error', () => {})
      player.child.stdin!.end(Buffer.from(signal.buffer, signal.byteOffset, signal.byteLength))
      return player
    },
    async unplug(output) {
      const options = { env: { ...process.env, ...environment } }
      const { stdout } = await run('pactl', ['list', 'short', 'modules'], options)
      const module = stdout.split('\n').find((line) => line.includes(`sink_name=${output} `))
      if (!module) throw new Error(`There is no output ${output}`)
      await run('pactl', ['unload-module', module.split('\t')[0]!], options)
    },
    async restart() {
      await server.stop()
      await rm(socket, { force: true })
      server = await open()
    },
    async end() {
      await server.stop()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

const described = (label: string) => `'device.description="${label}"'`

const separateOutputs = () =>
  Object.entries(OUTPUT_LABELS).map(
    ([name, label]) => `module-null-sink sink_name=${name} rate=${RATE} sink_properties=${described(label)}`,
  )

const CHANNELS = 'front-left,front-right,rear-left,rear-right'
const PAIRS = { main: 'front-left,front-right', monitor: 'rear-left,rear-right' }

function pairsOfOneDevice(): string[] {
  const pair = (name: Output) =>
    `master_channel_map=${PAIRS[name]} channel_map=front-left,front-right channels=2 remix=no`
  return [
    // As every desktop does it: what played on a lost output goes on in another one.
    'module-rescue-streams',
    `module-null-sink sink_name=clock rate=${RATE} channels=4 channel_map=${CHANNELS}`,
    ...(['main', 'monitor'] as const).map(
      (name) =>
        `module-remap-sink sink_name=${name} master=clock ${pair(name)} sink_properties=${described(OUTPUT_LABELS[name])}`,
    ),
    `module-remap-source source_name=cable master=clock.monitor ${pair('monitor')} source_properties=${described(INPUT_LABEL)}`,
  ]
}

/** Samples of both channels in 0.2 s, in which all tones of the tests have whole periods. */
const PIECE = (2 * RATE) / 5

function levelOf(hertz: number, samples: Int16Array): number {
  const frames = samples.length >> 1
  let [real, imaginary] = [0, 0]
  for (let frame = 0; frame < frames; frame++) {
    const angle = (2 * Math.PI * hertz * frame) / RATE
    real += samples[2 * frame]! * Math.cos(angle)
    imaginary += samples[2 * frame]! * Math.sin(angle)
  }
  return 20 * Math.log10((2 * Math.hypot(real, imaginary)) / frames / 32_768)
}

/** What an output has played. */
export class Recording {
  constructor(private readonly samples: Int16Array) {}

  get seconds(): number {
    return this.samples.length / 2 / RATE
  }

  /** Loudness of a stretch in dB, where 0 is full scale and silence is -Infinity. */
  level(from = 0, to = this.seconds): number {
    const part = this.#part(from, to)
    const power = part.reduce((sum, value) => sum + (value / 32_768) ** 2, 0) / part.length
    return 10 * Math.log10(power)
  }

  /**
   * How loud one frequency is in dB, in the middle one of several short looks: a busy machine leaves holes in a
   * recording, and the wave behind one would cancel the wave before it.
   */
  levelOf(hertz: number, from = 0, to = this.seconds): number {
    const part = this.#part(from, to)
    const levels: number[] = []
    for (let end = PIECE; end <= part.length; end += PIECE) {
      levels.push(levelOf(hertz, part.subarray(end - PIECE, end)))
    }
    return levels.sort((a, b) => a - b)[levels.length >> 1]!
  }

  /**
   * The pitch of a steady tone in Hz, out of the times between its upward crossings of zero. The longest and
   * the shortest ones don't count: a busy machine leaves holes in a recording.
   */
  pitch(from = 0, to = this.seconds): number {
    const part = this.#part(from, to).filter((_, index) => index % 2 === 0)
    const crossings: number[] = []
    for (let at = 1; at < part.length; at++) {
      const [below, above] = [part[at - 1]!, part[at]!]
      if (below < 0 && above >= 0) crossings.push(at - above / (above - below))
    }
    const periods = crossings.slice(1).map((at, index) => at - crossings[index]!)
    const edge = periods.length >> 2
    const usual = periods.sort((a, b) => a - b).slice(edge, periods.length - edge)
    return usual.length === 0 ? 0 : (RATE * usual.length) / usual.reduce((sum, period) => sum + period, 0)
  }

  /** The sharpest bend of the wave. A tone has next to none, a click or a hole a large one. */
  bend(from = 0, to = this.seconds): number {
    const part = this.#part(from, to)
    let sharpest = 0
    for (let at = 4; at < part.length; at++) {
      sharpest = Math.max(sharpest, Math.abs(part[at]! - 2 * part[at - 2]! + part[at - 4]!))
    }
    return sharpest / 32_768
  }

  /** The frames of the left channel, from -1 to 1. */
  get frames(): Float32Array {
    return Float32Array.from({ length: this.samples.length >> 1 }, (_, at) => this.samples[2 * at]! / 32_768)
  }

  /** When the sound first rises above a level, in seconds; null when it never does. */
  startsAt(aboveDb = -50): number | null {
    const limit = 32_768 * 10 ** (aboveDb / 20)
    const at = this.samples.findIndex((value) => Math.abs(value) > limit)
    return at < 0 ? null : (at >> 1) / RATE
  }

  #part(from: number, to: number): Int16Array {
    return this.samples.subarray(Math.round(from * RATE) * 2, Math.round(to * RATE) * 2)
  }
}
