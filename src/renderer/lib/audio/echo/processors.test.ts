import mdfUrl from 'wasm-url:mdf'
import nlmsUrl from 'wasm-url:nlms'
import { describe, expect, test, vi } from 'vitest'
import { Aec3BridgeProcessor, type BridgeOptions, type FramePort } from './aec3/bridge'
import { type Aec3Frame, FRAME } from './aec3/protocol'
import { createMdfCanceller } from './mdf/canceller'
import { MdfAECProcessor } from './mdf/processor'
import { AECProcessor, FAULT_REPORT_INTERVAL } from './nlms/processor'
import { DIAGNOSTICS_INTERVAL_SAMPLES, type EchoProcessor, GuardedProcessor, type Post } from './processor'
import { aec3DelaySamples, type FromProcessor, QUANTUM } from './protocol'

type Signal = (position: number) => number

const readBytes = async (url: string) => (await fetch(url)).arrayBuffer()
const nlms = await WebAssembly.compile(await readBytes(nlmsUrl))
const silence: Signal = () => 0
const noise: Signal = (position) => Math.fround(((Math.sin(position * 12.9898) * 43_758.5453) % 1) / 4)
const samplesOf = (signal: Signal, from: number, length: number) =>
  Array.from({ length }, (_, at) => Math.fround(signal(from + at)))
const peakOf = (samples: number[]) => Math.max(...samples.map(Math.abs))

/** Plays the audio thread for one processor. */
function run<Processor extends EchoProcessor>(create: (post: Post) => Processor) {
  const messages: FromProcessor[] = []
  const post: Post = (message) => void messages.push(message)
  const processor = create(post)
  const guarded = new GuardedProcessor(processor, post)
  let position = 0
  function play(length: number, microphone: Signal, reference: Signal, afterQuantum = () => {}) {
    const [cleaned, passed]: [number[], number[]] = [[], []]
    for (const end = position + length; position < end; position += QUANTUM) {
      const input = [microphone, reference].map((signal) => Float32Array.from(samplesOf(signal, position, QUANTUM)))
      const output = [new Float32Array(QUANTUM), new Float32Array(QUANTUM)] as const
      guarded.process(input, output, position)
      cleaned.push(...output[0])
      passed.push(...output[1])
      afterQuantum()
    }
    return { cleaned, passed }
  }
  return { processor, guarded, messages, play }
}

test('after an exception the sound passes through, and the page is told once', () => {
  const process = vi.fn(() => {
    throw new Error('out of memory')
  })
  const { play, messages } = run(() => ({ process, onMessage() {} }))
  const { cleaned, passed } = play(3 * QUANTUM, (at) => (at === 5 ? Number.NaN : 0.5), noise)

  expect(cleaned).toEqual(samplesOf((at) => (at === 5 ? 0 : 0.5), 0, 3 * QUANTUM))
  expect(passed).toEqual(samplesOf(noise, 0, 3 * QUANTUM))
  expect(messages).toEqual([{ type: 'aec-fault', reason: 'exception', message: 'out of memory', currentFrame: 0 }])
})

describe('NLMS', () => {
  const start = () => run((post) => new AECProcessor(post, nlms))
  const echo: Signal = (at) => noise(at - 300) / 4

  test('once the far side is quiet the microphone is untouched, also after it has learnt an echo', () => {
    const { play, guarded, messages } = start()
    play(100 * QUANTUM, echo, noise)
    play(80 * QUANTUM, silence, silence)
    guarded.onMessage({ type: 'enable-diagnostics', enabled: true })
    const { cleaned } = play(DIAGNOSTICS_INTERVAL_SAMPLES, noise, (at) => noise(at) / 10_000)

    expect(cleaned.slice(0, 1000)).toEqual(samplesOf(noise, 180 * QUANTUM, 1000))
    expect(messages).toEqual([{ type: 'diagnostics', bypassRatio: 1 }])
  })

  test('samples that are not finite count as silence, and are reported at most every five seconds', () => {
    const { play, messages } = start()
    const broken: Signal = (at) => (at === 10 || at === 1000 ? Number.NaN : 0)
    const { cleaned, passed } = play(2 * FAULT_REPORT_INTERVAL + 1000, broken, broken)

    expect([...cleaned, ...passed].every((sample) => sample === 0)).toBe(true)
    expect(messages).toMatchObject([
      { reason: 'non-finite-input', nonFiniteInputs: 2, currentFrame: 0 },
      { reason: 'non-finite-input', nonFiniteInputs: 4, currentFrame: FAULT_REPORT_INTERVAL },
    ])
  })

  test('a reset forgets the room', () => {
    const { play, guarded } = start()
    const afterLearning = play(1500 * QUANTUM, echo, noise).cleaned.slice(-QUANTUM)
    guarded.onMessage({ type: 'reset' })
    expect(peakOf(play(QUANTUM, echo, noise).cleaned)).toBeGreaterThan(2 * peakOf(afterLearning))
  })
})

describe('MDF', () => {
  test('the microphone passes through without a module, and a broken one is reported', async () => {
    const { play, guarded, messages } = run((post) => new MdfAECProcessor(post))
    guarded.onMessage({ type: 'wasm-binary', bytes: new ArrayBuffer(8) })
    await expect.poll(() => messages).toMatchObject([{ algorithm: 'speex-mdf', state: 'failed', bypassRatio: 1 }])
    expect(play(QUANTUM, noise, noise).cleaned).toEqual(samplesOf(noise, 0, QUANTUM))
  })

  test('a canceller that resets itself prints its warning and goes on', async () => {
    const onWarning = vi.fn()
    const { cancel } = await createMdfCanceller(await readBytes(mdfUrl), onWarning)
    const block = (signal: Signal, index: number) => Float32Array.from(samplesOf(signal, index * QUANTUM, QUANTUM))
    const cleaned = new Float32Array(QUANTUM)
    for (let index = 0; index < 3000; index++) {
      cancel(block(index < 2000 ? (at) => noise(at - 300) : silence, index), block(noise, index), cleaned)
    }
    expect(onWarning).toHaveBeenCalled()
  })
})

describe('the AEC3 bridge', () => {
  const DELAY = 2880
  const LATENCY = 432
  const ramp: Signal = (at) => (at < 0 ? 0 : at + 1)

  /** Its worker negates the microphone, as late as the real canceller does its work. */
  function connect(options?: BridgeOptions) {
    const bridge = run((post) => new Aec3BridgeProcessor(post, options))
    const waiting: Aec3Frame[] = []
    const port: FramePort = { postMessage: (frame) => void waiting.push(frame), close() {}, onmessage: null }
    const send = (data: unknown) => port.onmessage?.call(port as MessagePort, new MessageEvent('message', { data }))
    const lagging = Array<number>(LATENCY).fill(0)
    function reply(count = waiting.length) {
      for (const { seq, buf } of waiting.splice(0, count)) {
        lagging.push(...buf.subarray(0, FRAME))
        buf.set(lagging.splice(0, FRAME).map((sample) => -sample))
        send({ seq, buf })
      }
    }
    bridge.processor.connect(port, LATENCY)
    return { ...bridge, port, send, reply }
  }

  test.each([
    { delaySamples: undefined, delay: DELAY },
    { delaySamples: Number.NaN, delay: DELAY },
    { delaySamples: 100, delay: 1440 },
    { delaySamples: 50_000, delay: 24_000 },
  ])('asked for $delaySamples, every sample leaves cleaned and $delay late', ({ delaySamples, delay }) => {
    const { play, reply, messages } = connect({ delaySamples })
    // More than one turn of the rings.
    const { cleaned, passed } = play(1100 * QUANTUM, ramp, ramp, reply)
    expect(cleaned.findIndex((sample, at) => sample !== -ramp(at - delay))).toBe(-1)
    expect(passed.findIndex((sample, at) => sample !== ramp(at - delay))).toBe(-1)
    expect(messages).toEqual([])
  })

  test.each([512, 4096])('every sample leaves cleaned when %i of them are rendered in one go', (buffer) => {
    const delay = aec3DelaySamples(buffer / 48_000)
    const { play, reply } = connect({ delaySamples: delay })
    const cleaned = Array.from({ length: 20 }).flatMap(() => {
      reply()
      return play(buffer, ramp, silence).cleaned
    })
    expect(cleaned.findIndex((sample, at) => sample !== -ramp(at - delay))).toBe(-1)
  })

  test('while replies are late the raw microphone takes their place', () => {
    const { play, reply, messages } = connect()
    play(50 * QUANTUM, ramp, silence, reply)
    expect(play(100 * QUANTUM, ramp, silence).cleaned.at(-1)).toBe(150 * QUANTUM - DELAY)
    expect(play(2 * QUANTUM, ramp, silence, reply).cleaned.at(-1)).toBe(-(152 * QUANTUM - DELAY))
    expect(messages).toEqual([])
  })

  type Bridge = ReturnType<typeof connect>
  test.each<[string, (bridge: Bridge) => void]>([
    ['aec3-worker-stalled', () => {}],
    ['aec3-bad-reply', ({ send }) => send({ seq: 1, buf: new Float32Array(2 * FRAME) })],
    ['aec3-bad-reply', ({ send }) => send({ seq: 0, buf: new Float32Array(10) })],
    ['aec3-worker-failed', ({ guarded }) => guarded.onMessage({ type: 'aec3-failed' })],
    ['aec3-post-failed: closed', ({ port }) => vi.spyOn(port, 'postMessage').mockThrow(new Error('closed'))],
  ])('%s: one fault, and the raw microphone at the same delay', (message, breakIt) => {
    const bridge = connect()
    breakIt(bridge)
    const { cleaned } = bridge.play(800 * QUANTUM, ramp, silence)
    expect(cleaned.findIndex((sample, at) => sample !== ramp(at - DELAY))).toBe(-1)
    expect(bridge.messages).toEqual([{ type: 'aec-fault', reason: 'exception', message }])
  })

  test('a worker that falls further and further behind is given up', () => {
    const { play, reply, messages } = connect()
    for (let round = 0; round < 4; round++) {
      play(300 * QUANTUM, ramp, silence)
      reply(1)
    }
    expect(messages).toMatchObject([{ message: 'aec3-worker-behind' }])
  })
})
