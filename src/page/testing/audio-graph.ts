import { TestParam } from './audio-param'
import type { ManualClock } from './clock'
import type { TestMedia } from './media'

interface Connection {
  to: TestNode
  input: number
}

/** A stage of the audio graph. It passes no samples, but knows how loud its input leaves it. */
export class TestNode extends EventTarget {
  readonly context: TestAudioContext
  readonly outputs: Connection[] = []
  channelCount = 2
  /** Of a device. */
  maxChannelCount = 2
  channelCountMode = 'max'
  channelInterpretation = 'speakers'

  constructor(context: TestAudioContext) {
    super()
    this.context = context
  }

  connect(to: TestNode, _output = 0, input = 0): TestNode {
    if (to.context !== this.context) throw new DOMException('another context', 'InvalidAccessError')
    if (!this.outputs.some((other) => other.to === to && other.input === input))
      this.outputs.push({ to, input })
    return to
  }

  disconnect(to?: TestNode): void {
    if (to && !this.outputs.some((other) => other.to === to)) {
      throw new DOMException('not connected', 'InvalidAccessError')
    }
    const rest = to ? this.outputs.filter((other) => other.to !== to) : []
    this.outputs.splice(0, this.outputs.length, ...rest)
  }

  /** How much of a small signal this stage lets through. */
  get through(): number {
    return 1
  }
}

export class TestGain extends TestNode {
  readonly gain = new TestParam(1, () => this.context.currentTime)

  override get through(): number {
    return this.gain.value
  }
}

class TestBiquad extends TestNode {
  type = 'lowpass'
  readonly frequency = new TestParam(350, () => this.context.currentTime)
  readonly Q = new TestParam(1, () => this.context.currentTime)
  readonly gain = new TestParam(0, () => this.context.currentTime)
  readonly detune = new TestParam(0, () => this.context.currentTime)
}

class TestShaper extends TestNode {
  curve: Float32Array | null = null
  oversample = 'none'

  /** The slope of the curve at rest. */
  override get through(): number {
    if (!this.curve || this.curve.length < 2) return 1
    const step = 2 / (this.curve.length - 1)
    const middle = (this.curve.length - 1) / 2
    return (
      (this.curve[Math.ceil(middle + 0.5)]! - this.curve[Math.floor(middle - 0.5)]!) /
      (step * (middle % 1 ? 1 : 2))
    )
  }
}

class TestConstant extends TestNode {
  readonly offset = new TestParam(1, () => this.context.currentTime)
  start(): void {}
}

class TestDelay extends TestNode {
  readonly delayTime = new TestParam(0, () => this.context.currentTime)
}

class TestCompressor extends TestNode {
  readonly threshold = new TestParam(-24, () => this.context.currentTime)
  readonly knee = new TestParam(30, () => this.context.currentTime)
  readonly ratio = new TestParam(12, () => this.context.currentTime)
  readonly attack = new TestParam(0.003, () => this.context.currentTime)
  readonly release = new TestParam(0.25, () => this.context.currentTime)
  reduction = 0
}

/** Gives the samples and the spectrum that the test puts in. */
export class TestAnalyser extends TestNode {
  fftSize = 2048
  smoothingTimeConstant = 0.8
  samples: (index: number) => number = () => 0
  spectrum: (bin: number) => number = () => Number.NEGATIVE_INFINITY
  get frequencyBinCount(): number {
    return this.fftSize / 2
  }
  getFloatTimeDomainData(into: Float32Array): void {
    for (let index = 0; index < into.length; index++) into[index] = this.samples(index)
  }
  getFloatFrequencyData(into: Float32Array): void {
    for (let bin = 0; bin < into.length; bin++) into[bin] = this.spectrum(bin)
  }
}

/** A processor of the audio thread, as its owner sees it. */
export class TestWorklet extends TestNode {
  readonly name: string
  readonly options: unknown
  onprocessorerror: (() => void) | null = null
  readonly messages: unknown[] = []
  readonly parameters = new Map([['number', new TestParam(0, () => this.context.currentTime)]])
  readonly port = {
    onmessage: null as ((event: { data: unknown }) => void) | null,
    postMessage: (message: unknown) => void this.messages.push(message),
    close: () => {},
  }

  constructor(context: TestAudioContext, name: string, options: unknown) {
    super(context)
    this.name = name
    this.options = options
    if (!context.modules.length) throw new DOMException(`unknown processor ${name}`, 'InvalidStateError')
    context.worklets.push(this)
  }
}

class TestTrack extends EventTarget {
  readyState = 'live'
  getSettings(): MediaTrackSettings {
    return { channelCount: 2 }
  }
  stop(): void {
    this.readyState = 'ended'
  }
}

export class TestStream {
  readonly tracks = [new TestTrack()]
  getTracks(): TestTrack[] {
    return this.tracks
  }
}

class TestStreamDestination extends TestNode {
  readonly stream = new TestStream()
}

class TestStreamSource extends TestNode {
  constructor(
    context: TestAudioContext,
    readonly source: TestStream,
  ) {
    super(context)
  }
}

class TestMediaSource extends TestNode {
  readonly mediaElement: TestMedia
  constructor(context: TestAudioContext, media: TestMedia) {
    super(context)
    this.mediaElement = media
  }
}

/** An output context whose clock is the test's, while it runs. */
export class TestAudioContext extends EventTarget {
  readonly sampleRate = 48000
  readonly baseLatency = 0.01
  outputLatency = 0.02
  readonly destination: TestNode
  readonly nodes: TestNode[] = []
  readonly modules: string[] = []
  readonly worklets: TestWorklet[] = []
  state: 'suspended' | 'running' | 'closed' | 'interrupted' = 'suspended'
  onstatechange: (() => void) | null = null
  /** The test's answers: an error refuses. */
  refuseModule: Error | null = null
  refuseResume: Error | null = null
  sinkId: string | { type: 'none' } = ''
  setSinkId?: (id: string | { type: 'none' }) => Promise<void>
  /** The device gives nothing, whatever the context says, until the context has moved. */
  failed = false
  readonly audioWorklet = {
    addModule: async (url: string) => {
      await this.#task()
      if (this.refuseModule) throw this.refuseModule
      this.modules.push(url)
    },
  }
  readonly #clock: ManualClock
  #played = 0
  #runningSince: number | null = null

  constructor(clock: ManualClock) {
    super()
    this.#clock = clock
    this.destination = new TestNode(this)
    clock.timer(0, () => {
      if (this.state === 'suspended') this.become('running')
    })
  }

  get currentTime(): number {
    const running = this.#runningSince === null ? 0 : (this.#clock.now() - this.#runningSince) / 1000
    return this.#played + running
  }

  /** What the system does to a context: suspends, interrupts or closes it. */
  become(state: TestAudioContext['state']): void {
    if (this.state === state || this.state === 'closed') return
    this.#played = this.currentTime
    this.#runningSince = state === 'running' ? this.#clock.now() : null
    this.state = state
    const event = new Event('statechange')
    this.onstatechange?.()
    this.dispatchEvent(event)
  }

  failOutput(): void {
    this.failed = true
    this.sinkId = { type: 'none' }
    this.become('suspended')
    this.dispatchEvent(new Event('error'))
  }

  async resume(): Promise<void> {
    await this.#task()
    if (this.refuseResume) throw this.refuseResume
    this.become('running')
  }

  async suspend(): Promise<void> {
    await this.#task()
    this.become('suspended')
  }

  async close(): Promise<void> {
    this.become('closed')
  }

  createGain = () => this.#add(new TestGain(this))
  createBiquadFilter = () => this.#add(new TestBiquad(this))
  createWaveShaper = () => this.#add(new TestShaper(this))
  createDelay = (_maximum?: number) => this.#add(new TestDelay(this))
  createDynamicsCompressor = () => this.#add(new TestCompressor(this))
  createConstantSource = () => this.#add(new TestConstant(this))
  createAnalyser = () => this.#add(new TestAnalyser(this))
  createChannelSplitter = () => this.#add(new TestNode(this))
  createChannelMerger = () => this.#add(new TestNode(this))
  createMediaStreamDestination = () => this.#add(new TestStreamDestination(this))
  createMediaStreamSource = (stream: TestStream) => this.#add(new TestStreamSource(this, stream))
  createMediaElementSource = (media: TestMedia) => {
    media.routeInto(this)
    return this.#add(new TestMediaSource(this, media))
  }

  #add<Node extends TestNode>(node: Node): Node {
    if (this.state === 'closed') throw new DOMException('the context is closed', 'InvalidStateError')
    this.nodes.push(node)
    return node
  }

  #task(): Promise<void> {
    return new Promise((resolve) => void this.#clock.timer(0, resolve))
  }

  /** How loud each playing media element reaches its outputs: gain by end stage. */
  levels(): { media: TestMedia; end: TestNode; level: number }[] {
    return this.nodes.flatMap((node) => {
      if (!(node instanceof TestMediaSource) || !node.mediaElement.sounds) return []
      const { mediaElement: media } = node
      return [...this.#ends(node, media.volume)].map(([end, level]) => ({ media, end, level }))
    })
  }

  /** How loud this context plays another one's stream on its device. */
  levelOf(stream: TestStream): number {
    if (this.state !== 'running') return 0
    const taken = this.nodes.filter((node) => node instanceof TestStreamSource && node.source === stream)
    return taken.reduce((sum, node) => sum + (this.#ends(node, 1).get(this.destination) ?? 0), 0)
  }

  #ends(from: TestNode, level: number): Map<TestNode, number> {
    const ends = new Map<TestNode, number>()
    const walk = (stage: TestNode, arriving: number) => {
      const left = arriving * stage.through
      if (left === 0) return
      if (stage.outputs.length === 0 && (stage === this.destination || 'stream' in stage)) {
        ends.set(stage, (ends.get(stage) ?? 0) + left)
      }
      // Of stages with several inputs, the first one stands for all.
      for (const { to, input } of stage.outputs) if (input === 0) walk(to, left)
    }
    walk(from, level)
    return ends
  }
}
