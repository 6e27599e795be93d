/**
 * Letters for the voices of a live meeting. With `QUORVEL_MODELS_SOURCE` it measures the real model from there: the test
 * model is so small that finding the speech takes as long as measuring the voice.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { LiveSpeakerService } from '@main/offline/speakers/live/service'
import { startWorker } from '@node/processes/worker'
import { type LiveSpeakerWorkerOutbound, liveSpeakersWorker } from '@node/speakers/live/protocol'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { LIVE_SPEAKER_MODEL_CAMPPLUS, LIVE_SPEAKER_WINDOW_MS } from '@shared/live-speakers/params'
import { SECOND, type Seconds } from '@shared/time/durations'
import { engine, type SpokenSegment, speech, testModels } from '@test/fixtures/engines'
import { removeFolder } from '@test/fixtures/remove-folder'
import sherpa from 'sherpa-onnx-node'
import { compare, type Figure, median } from './figures'
import { busySecondsBesideEngine, commitDelays, holdLiveMeeting, SPOKEN } from './live-meeting'

/**
 * Number of rounds `compare` is given for the worker against the bare engine.
 */
const ROUNDS = 3
const SAMPLE_RATE = 16_000
/**
 * 1,600 samples of two bytes, which is 100 ms at 16,000 samples a second. It belongs with
 * `FRAMES_PER_SECOND`: if one changes without the other, `measureLetters` no longer feeds in real
 * time.
 */
const FRAME_BYTES = 3200
const FRAMES_PER_SECOND = 10
/**
 * A view past the header, so byte 0 is the first sample. Every cut below is at a multiple of 3,200
 * bytes, which never splits a sample.
 */
const PCM = readFileSync(speech.people.path).subarray(WAV_HEADER_BYTES)
/** Somebody who says less may never get a letter of their own. */
const MIN_TURN_SEC: Seconds = 4

/**
 * The built worker runs here, not its source, so a build must exist before the bench starts.
 */
const workerPath = join(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'workers/live-speakers.worker.js')
const realModel = join(process.env.QUORVEL_MODELS_SOURCE ?? '', `${LIVE_SPEAKER_MODEL_CAMPPLUS}.onnx`)
const hasRealModel = existsSync(realModel)
/**
 * All three measurements use this one model, so their figures belong to the same voice engine.
 */
const voiceModel = hasRealModel ? realModel : testModels.embeddingPeople

export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    // The awaits in the array run one after another, so no measurement competes with another for
    // the processor.
    return [await measureWorker(), await measureLetters(), await measureWords(home)]
  } finally {
    await removeFolder(home)
  }
}

/**
 * The worker hears the speech as fast as it can. The bare engine measures the same windows, and nothing else. Both in
 * processor time: by the clock, the worker would also pay for its place beside whatever else runs.
 */
async function measureWorker(): Promise<Figure> {
  const worker = startWorker(liveSpeakersWorker, { path: workerPath })
  const until = (isIt: (reply: LiveSpeakerWorkerOutbound) => boolean) =>
    worker.waitFor((reply) => isIt(reply) || undefined, { timeoutMs: 100 * SECOND })
  // Ends of the windows in which the worker measured a voice. Each `hear` starts again at zero and
  // reports the same ends, and the set keeps them once. With a list, `embedBare` would get more
  // work with each round.
  const voiceEnds = new Set<number>()
  worker.on('message', (reply) => reply.type === 'hop' && reply.vector && voiceEnds.add(reply.endMs))
  // The wait is set up before the post, so that the reply cannot come before anybody listens.
  // `hear` does the same with its last hop.
  const loaded = until(({ type }) => type === 'loaded')
  worker.post({ type: 'load', vadModel: engine.sileroOnnx, embeddingModel: voiceModel, numThreads: 1 })
  await loaded

  async function hear(): Promise<void> {
    // The end of the last whole half second, which is the last hop to wait for. 10.3 s of sound
    // are 164,800 samples, or 20.6 half seconds, so the wait is for the hop that ends at 10,000
    // ms. An end that no hop reports would keep the bench waiting until the time limit of `until`.
    const lastHopMs = Math.floor(PCM.length / 2 / (SAMPLE_RATE / 2)) * 500
    const ended = until((reply) => reply.type === 'hop' && reply.endMs === lastHopMs)
    // Puts the worker's clock back to zero. Otherwise `endMs` would run on from the previous round
    // and `lastHopMs` would not fit.
    worker.post({ type: 'reset', atSamples: 0 })
    for (let at = 0; at < PCM.length; at += FRAME_BYTES) {
      worker.post({ type: 'pcm', pcm: PCM.subarray(at, at + FRAME_BYTES) })
    }
    await ended
  }

  // One thread, as in the worker, so that the ratio shows what the worker adds and not a different
  // use of the cores.
  const extractor = new sherpa.SpeakerEmbeddingExtractor({ model: voiceModel, numThreads: 1 })
  const samples = sherpa.readWave(speech.people.path).samples
  async function embedBare(): Promise<void> {
    for (const endMs of voiceEnds) {
      // From milliseconds to sample positions: an end at 2,000 ms is sample 32,000. An early
      // window can begin before the sound does, so its start is held at 0 below; a negative start
      // would make `slice` count from the end.
      const [start, end] = [endMs - LIVE_SPEAKER_WINDOW_MS, endMs].map((ms) => (ms * SAMPLE_RATE) / SECOND)
      const stream = extractor.createStream()
      stream.acceptWaveform({ samples: samples.slice(Math.max(0, start ?? 0), end), sampleRate: SAMPLE_RATE })
      stream.inputFinished()
      extractor.compute(stream, false)
    }
  }

  try {
    // This run is not timed. It fills `voiceEnds`, without which `embedBare` would have nothing to
    // measure.
    await hear()
    // Seconds become milliseconds here, and the microseconds of `cpuUsage` do so in the next line.
    // Both sides of the ratio need the same unit.
    const ofWorker = () => SECOND * sum([...busySecondsBesideEngine(worker.pid).values()])
    const ofThisProcess = () => sum(Object.values(process.cpuUsage())) / 1000
    const { ours, baseline, ratio } = await compare(
      ROUNDS,
      () => difference(ofWorker, hear),
      () => difference(ofThisProcess, embedBare),
    )
    // The limit holds for the real model alone. Without it, `hasRealModel` is false and the spread
    // adds no `atMost`.
    return {
      name: 'hearing the voices, against measuring them with the bare engine',
      value: ratio,
      unit: '×',
      ...(hasRealModel && { atMost: 1.15 }),
      detail: `${Math.round(ours)} ms against ${Math.round(baseline)} ms for ${Math.round(samples.length / SAMPLE_RATE)} s`,
    }
  } finally {
    await worker.kill()
  }
}

/** How much `read` grows while `run` runs. */
async function difference(read: () => number, run: () => Promise<void>): Promise<number> {
  // `read` must return a running total, as both processor clocks do, since only the difference
  // between two readings counts.
  const before = read()
  await run()
  return read() - before
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}

/** In real time. The turns start when their sound reaches the main process. */
async function measureLetters(): Promise<Figure> {
  const embeddingId = LIVE_SPEAKER_MODEL_CAMPPLUS
  const models = { vadModel: engine.sileroOnnx, embeddingModel: voiceModel, embeddingId }
  const service = new LiveSpeakerService({ isEnabled: () => true, resolveModels: () => models, workerPath })
  try {
    // Started before the clock, so the time the service takes to start is in no delay.
    await service.start('bench', 'en')
    const startedAt = performance.now()
    const letters: LetterChange[] = []
    service.on('update', ({ speakingNow }) =>
      letters.push({ letter: speakingNow, at: (performance.now() - startedAt) / SECOND }),
    )
    // Up to the end of the last spoken line, rounded up to a whole frame: an end at 12.34 s gives
    // 124 frames.
    const frames = Math.ceil((SPOKEN.at(-1)?.end ?? 0) * FRAMES_PER_SECOND)
    for (let frame = 0; frame < frames; frame++) {
      // A frame is due when its sound would be complete, the first at 100 ms. Each due time is
      // counted from `startedAt`, so one late timer does not push back the frames after it.
      await sleep(startedAt + ((frame + 1) * SECOND) / FRAMES_PER_SECOND - performance.now())
      service.pushPcm('bench', PCM.subarray(frame * FRAME_BYTES, (frame + 1) * FRAME_BYTES))
    }
    const delays = letterDelays(letters)
    // The slowest turn decides. A single turn without its letter gives Infinity, which breaks the
    // limit.
    return {
      name: 'from the start of a turn to its letter, at most',
      value: Math.max(...delays),
      unit: 's',
      atMost: 3,
      detail: `the turns: ${delays.map((seconds) => seconds.toFixed(1)).join(', ')}`,
    }
  } finally {
    service.dispose()
  }
}

async function measureWords(home: string): Promise<Figure> {
  // Holds one meeting in a folder of its own, so the second finds nothing of the first. `delay` is
  // the median with the infinite delays included, so many late words make the figure worse. The
  // text takes the median of the finite ones and names the number of the others.
  const measure = async (name: string, options = {}) => {
    mkdirSync(join(home, name))
    const delays = commitDelays((await holdLiveMeeting(join(home, name), options)).commits)
    const late = delays.filter((delay) => delay === Infinity).length
    const seconds = `${median(delays.filter(Number.isFinite)).toFixed(2)} s`
    return { delay: median(delays), text: late ? `${seconds} and ${late} words only after Stop` : seconds }
  }
  const without = await measure('without')
  const letters = await measure('with', { voiceModel })
  return {
    name: 'from a spoken word to its commit, against a meeting without letters',
    value: letters.delay / without.delay,
    unit: '×',
    atMost: 1.1,
    detail: `${letters.text} against ${without.text}`,
  }
}

/**
 * A letter holds from `at`, in seconds since the feeding began, until the next change.
 */
interface LetterChange {
  letter: string | null
  at: Seconds
}

/** The letter of a voice is the one that its turns end with. Infinity for a turn without it. */
function letterDelays(letters: LetterChange[]): Seconds[] {
  // Relies on the changes being in order of time, as the updates came. Before the first change
  // there is no letter.
  const letterAt = (at: Seconds) => letters.findLast((change) => change.at <= at)?.letter
  const turns: SpokenSegment[] = []
  for (const line of SPOKEN) {
    const last = turns.at(-1)
    // Neighbouring lines of one speaker become one turn: A at 0–3 s and A at 3.5–6 s give A at 0–6
    // s. The pushed line is a copy, because `end` is written here and `SPOKEN` is shared with
    // other measurements.
    if (last?.speaker === line.speaker) last.end = line.end
    else turns.push({ ...line })
  }
  const long = turns.filter(({ start, end }) => end - start >= MIN_TURN_SEC)
  // A later turn overwrites an earlier one, so the end of a speaker's last long turn decides.
  const letterOf = new Map(long.map(({ speaker, end }) => [speaker, letterAt(end)]))
  return long.map(({ speaker, start }) => {
    const letter = letterOf.get(speaker)
    if (!letter) return Infinity
    // The letter was already showing when the turn began, so there was nothing to wait for.
    if (letterAt(start) === letter) return 0
    // The first change to this letter after the start: a turn from 12.0 s with the change at 13.8
    // s waited 1.8 s. The search does not stop at the end of the turn, so a letter that comes much
    // later counts with its whole delay.
    return (letters.find((change) => change.at > start && change.letter === letter)?.at ?? Infinity) - start
  })
}
