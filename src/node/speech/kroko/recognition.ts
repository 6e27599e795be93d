/** What runs inside the worker. */
import { errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import type { OnlineRecognizer, OnlineRecognizerConfig, OnlineStream } from 'sherpa-onnx-node'
import { readPcm } from '../wav-file'
import { KROKO_SAMPLE_RATE, type KrokoModelPaths, type KrokoReply, type KrokoRequest, type Utterance } from './protocol'

/** The recogniser stamps only where a token starts. */
const LAST_TOKEN_SEC: Seconds = 0.2
/** A model reads whole chunks, of up to 2.7 s. Silence fills the last one, or its words would be lost. */
const TAIL_PADDING_SEC: Seconds = 3

type Post = (reply: KrokoReply) => void
type LoadRecognizer = (modelPaths: KrokoModelPaths, numThreads: number) => Promise<OnlineRecognizer>

/**
 * `tokens` goes beside the transducer's three model files, not among them, hence the split.
 */
export function krokoRecognizerConfig(modelPaths: KrokoModelPaths, numThreads: number): OnlineRecognizerConfig {
  const { tokens, ...transducer } = modelPaths
  return {
    featConfig: { sampleRate: KROKO_SAMPLE_RATE, featureDim: 80 },
    modelConfig: { transducer, tokens, numThreads, provider: 'cpu' },
    decodingMethod: 'greedy_search',
    enableEndpoint: true,
    rule1MinTrailingSilence: 2.4,
    rule2MinTrailingSilence: 0.8,
    rule3MinUtteranceLength: 20,
  }
}

/** Returns the worker's request handler. Requests run in order, so audio waits while the model loads. */
export function runKrokoWorker(load: LoadRecognizer): (request: KrokoRequest, post: Post) => Promise<void> {
  let recognition: Recognition | undefined
  let queue = Promise.resolve()

  const handle = async (request: KrokoRequest, post: Post) => {
    if (request.type === 'load') {
      const startedAt = performance.now()
      // Set only once the load succeeds. If the first load fails, later audio is ignored without a
      // reply and `finish` reports 0 seconds.
      recognition = new Recognition(await load(request.modelPaths, request.numThreads), post)
      post({ type: 'loaded', loadMs: Math.round(performance.now() - startedAt) })
    } else if (request.type === 'pcm') recognition?.hear(request.pcm)
    else recognition?.finish()
  }

  return (request, post) => {
    queue = queue.then(async () => {
      // The catch sits inside the queued step, so the queue itself is not rejected by a failed
      // request and the next one still runs. It also lets `finished` go out after a `finish` that
      // threw.
      await handle(request, post).catch((error: unknown) => post({ type: 'error', message: errorMessage(error) }))
      if (request.type === 'finish') post({ type: 'finished', audioSeconds: recognition?.heardSec ?? 0 })
    })
    return queue
  }
}

/**
 * Holds one stream for the session. `#heardSamples` runs on across utterances, while
 * `#partialText` belongs to the current one.
 */
class Recognition {
  readonly #stream: OnlineStream
  #heardSamples = 0
  #partialText = ''

  constructor(
    private readonly recognizer: OnlineRecognizer,
    private readonly post: Post,
  ) {
    this.#stream = recognizer.createStream()
  }

  get heardSec(): Seconds {
    return this.#heardSamples / KROKO_SAMPLE_RATE
  }

  hear(pcm: Uint8Array): void {
    const samples = readPcm(pcm)
    this.#heardSamples += samples.length
    this.#stream.acceptWaveform({ samples, sampleRate: KROKO_SAMPLE_RATE })
    // Without a full chunk nothing was decoded, so the text cannot have changed.
    if (!this.#decode()) return
    const partial = this.#read()
    // Reads what follows the last endpoint. When an utterance has just ended, `#partialText` is
    // empty, so an empty new text posts nothing.
    if (partial.text !== this.#partialText) this.post({ type: 'partial', ...partial })
    this.#partialText = partial.text
  }

  finish(): void {
    // These 48,000 samples are not added to `#heardSamples`, so the padding lengthens neither the
    // reported audio nor the times.
    const silence = new Float32Array(TAIL_PADDING_SEC * KROKO_SAMPLE_RATE)
    this.#stream.acceptWaveform({ samples: silence, sampleRate: KROKO_SAMPLE_RATE })
    this.#stream.inputFinished()
    this.#decode()
    this.#endUtterance()
  }

  /** Looks for an endpoint after every chunk: a long frame can hold several utterances. */
  #decode(): boolean {
    // Must be asked before the loop, which runs until no chunk is ready.
    const hasChunk = this.recognizer.isReady(this.#stream)
    while (this.recognizer.isReady(this.#stream)) {
      this.recognizer.decode(this.#stream)
      if (this.recognizer.isEndpoint(this.#stream)) this.#endUtterance()
    }
    return hasChunk
  }

  /**
   * The result has to be read before the reset, which clears it. Clearing `#partialText` lets the
   * next utterance post a partial even when it begins with the same text.
   */
  #endUtterance(): void {
    const utterance = this.#read()
    if (utterance.text) this.post({ type: 'final', ...utterance })
    this.recognizer.reset(this.#stream)
    this.#partialText = ''
  }

  #read(): Utterance {
    const { text, start_time: resetAt, timestamps } = this.recognizer.getResult(this.#stream)
    // Token times count from the last reset. With a reset at 4 s and a last token at 0.9 s, the
    // end would be 5.1 s; if only 5 s were heard, it becomes 5.
    const timeOf = (offset: Seconds) => Math.min(this.heardSec, resetAt + offset)
    return {
      text: text.trim(),
      start: timeOf(timestamps[0] ?? 0),
      end: timeOf((timestamps.at(-1) ?? 0) + LAST_TOKEN_SEC),
    }
  }
}
