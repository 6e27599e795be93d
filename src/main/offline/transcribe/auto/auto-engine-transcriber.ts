/** Transcribes a file with the automatic engine, and gives whisper what that can't do well. */
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { withTemporaryFolder } from '@main/files/temporary'
import { createLogger } from '@node/log'
import { engineLanguage } from '@node/speech/language'
import type {
  WhisperSegment,
  WhisperTranscribeOptions,
  WhisperTranscribeResult,
  WhisperTranscriber,
} from '@node/speech/transcriber'
import { joinWav, readWavLayout, readWavSlice, wavDuration } from '@node/speech/wav-file'
import { AppError, cancelledError, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { AutoEngineTier, ChunkFallbackReason, EngineRunStats } from '@shared/models/auto-engine'
import { SECOND, type Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan } from '@shared/time/spans'
import { transcodeToWav } from '../audio/transcode'
import type { FoundSpeech } from '../whisper/find-speech'
import { progressStep, type ReportProgress, throttleProgress } from '../whisper/progress'
import { looksLikeLoop, majorityLanguage, segmentsFromChunkText } from './chunk-text'
import { layoutConcat, mapConcatSegments } from './concat'
import { type AutoRoutes, isKnownToModel, routesToAuto } from './languages'
import {
  type ChunkAnswer,
  LlamaServerClient,
  type LlamaServerOptions,
  LlamaServerUnavailableError,
} from './llama-server'
import { type PlannedChunk, planChunks, replanAfterTurns } from './plan-chunks'
import type { SpeakerTurn } from './turns'

/**
 * `tier` and `routes` decide which languages go to the automatic engine; the server client is
 * built from the same object.
 */
export interface AutoEngineAssets extends LlamaServerOptions {
  tier: AutoEngineTier
  routes: AutoRoutes
}

export interface SpeechSearch {
  modelPath: string
  wavPath: string
  durationSec: Seconds
  language: string
  signal: AbortSignal
}

export interface AutoEngineDeps {
  whisper: WhisperTranscriber
  /** Whether the person wants the automatic engine, and this account has it. */
  isEnabled(): Promise<boolean>
  /** Null while anything is missing. */
  resolveAssets(): Promise<AutoEngineAssets | null>
  findSpeech(search: SpeechSearch): Promise<FoundSpeech>
  levelsSpeech(): boolean
  /** Whether somebody on this computer is likelier to speak Hindi than Urdu. */
  hindiOverUrdu(): boolean
  report(stats: EngineRunStats): void
}

/**
 * When `fallback` is set, `segments` is empty and the span of the chunk tells which sound whisper
 * has to hear.
 */
interface Outcome extends PlannedChunk {
  segments: WhisperSegment[]
  language: string | null
  fallback?: ChunkFallbackReason
}

/** What the steps of one automatic run share. */
interface Run {
  assets: AutoEngineAssets
  server: LlamaServerClient
  signal: AbortSignal
  options: WhisperTranscribeOptions
  folder: string
  wavPath: string
  durationSec: Seconds
  regions: TimeSpan[]
  detected: string | null
  /** What the model is told about every chunk. */
  hint: string | null
  /**
   * Set by the first answer of the server, which is the one whose language can still send the
   * whole file to whisper.
   */
  hasAnswer: boolean
  /**
   * Counted for the whole run, not per chunk: one restart is all that a file gets.
   */
  restarts: number
  isServerGone: boolean
  modelLoadSec: Seconds
  report: ReportProgress
}

/**
 * Silence between the chunks joined for whisper. Joining and mapping the times back must use the
 * same value.
 */
const GAP_SEC = 1
const ERROR_LENGTH = 300
const START_ERROR_LENGTH = 400

const log = createLogger('auto-engine')

/** Ends the automatic path: whisper gets the whole file. */
class WholeFileToWhisper extends Error {
  /**
   * The stats given here end up in the report of the whisper run that follows.
   */
  constructor(readonly stats: Partial<EngineRunStats>) {
    super(stats.wholeFileReason)
  }
}

/** Whisper has tried and failed, and would fail again. */
class WhisperFailure extends Error {
  /**
   * Keeps the original error, which `transcribe` unwraps, so that the caller sees whisper's own
   * failure.
   */
  constructor(override readonly cause: unknown) {
    super(errorMessage(cause))
  }
}

/**
 * Takes one file at a time. `transcribe` picks the path, and three outcomes lead away from the
 * automatic one: `WholeFileToWhisper` or an unexpected error restarts the file with whisper,
 * `WhisperFailure` goes to the caller, and an abort becomes a cancellation.
 */
export class AutoEngineTranscriber implements WhisperTranscriber {
  #whisperModelPath: string | null = null
  /**
   * Present exactly while a file is being transcribed; it is both the busy mark and the handle for
   * cancelling.
   */
  #running: AbortController | null = null

  constructor(private readonly deps: AutoEngineDeps) {}

  /**
   * The path is kept because the search for speech needs the whisper model too.
   */
  async load(modelPath: string): Promise<void> {
    this.#whisperModelPath = modelPath
    await this.deps.whisper.load(modelPath)
  }

  async unload(): Promise<void> {
    this.#running?.abort()
    await this.deps.whisper.unload()
  }

  /**
   * Whisper is told in either case, since it may be the one at work. True if either had something
   * to cancel.
   */
  cancel(): boolean {
    const wasRunning = this.#running !== null
    this.#running?.abort()
    return this.deps.whisper.cancel?.() || wasRunning
  }

  async transcribe(audioPath: string, options: WhisperTranscribeOptions = {}): Promise<WhisperTranscribeResult> {
    const { whisper, isEnabled, resolveAssets } = this.deps
    // Stands before the `try`, so that a refused call does not run the `finally` and clear the
    // mark of the call that is running. Nothing is awaited between this check and the next line,
    // so two calls can't both pass.
    if (this.#running) throw new AppError('BUSY', FAILURE_SENTENCES.speechEngineBusy)
    this.#running = new AbortController()
    const { signal } = this.#running
    const startedAt = performance.now()
    const toWhisper = async (stats: Partial<EngineRunStats>) => {
      // A cancel during the automatic attempt must not start a long whisper run. The time is
      // counted from the start of the call, so it includes a failed attempt.
      signal.throwIfAborted()
      return this.#withStats(await whisper.transcribe(audioPath, options), stats, startedAt)
    }
    try {
      // A failed check counts as switched off. This path returns whisper's result as it is, with
      // no stats and no report.
      if (!(await isEnabled().catch(() => false))) {
        signal.throwIfAborted()
        return await whisper.transcribe(audioPath, options)
      }
      const assets = await resolveAssets().catch((error: unknown) => {
        log.warn(`assets not resolved, using whisper: ${errorMessage(error)}`)
        return null
      })
      if (!assets) return await toWhisper({ wholeFileReason: 'not-ready' })
      const { tier, routes } = assets
      const language = engineLanguage(options.language)
      // With `auto` the language is still unknown here; it is tested after the search for speech
      // and again at the first answer.
      if (language !== 'auto' && !routesToAuto(routes, tier, language)) {
        return await toWhisper({ wholeFileReason: 'language-routed', tier, language })
      }
      try {
        const { result, stats } = await this.#transcribeAutomatically(audioPath, options, assets, signal)
        return this.#withStats(result, { ...stats, engine: 'auto', tier }, startedAt)
      } catch (error) {
        // An abort stops the server, which can surface as almost any error, so the signal is asked
        // before the kind of error. Whisper's own failure is passed on rather than tried again.
        if (signal.aborted || error instanceof WhisperFailure) throw error
        if (error instanceof WholeFileToWhisper) return await toWhisper({ tier, ...error.stats })
        log.warn(`auto engine failed, whole file to whisper: ${errorMessage(error)}`)
        const reason = errorMessage(error).slice(0, ERROR_LENGTH)
        return await toWhisper({ wholeFileReason: 'auto-error', tier, error: reason })
      }
    } catch (error) {
      // Whatever was thrown after an abort, the caller gets the one cancellation error.
      if (signal.aborted) throw cancelledError()
      throw error instanceof WhisperFailure ? error.cause : error
    } finally {
      this.#running = null
    }
  }

  async #transcribeAutomatically(
    audioPath: string,
    options: WhisperTranscribeOptions,
    assets: AutoEngineAssets,
    signal: AbortSignal,
  ) {
    const server = new LlamaServerClient(assets)
    // Stopping the server is what ends a request that is still waiting for its answer.
    const stop = () => void server.stop()
    signal.addEventListener('abort', stop)
    try {
      return await withTemporaryFolder(async (folder) => {
        const report = throttleProgress(options.onProgress)
        const run = await this.#prepare({ assets, server, signal, options, folder, report }, audioPath)
        const outcomes = await decodeWithTurns(run)
        return this.#assemble(run, sortedByStart(outcomes))
      })
    } finally {
      signal.removeEventListener('abort', stop)
      // Can follow a stop by an abort or by `#assemble`, so `stop` has to bear being called more
      // than once.
      await server.stop()
    }
  }

  /** Levels the sound, finds the speech and its language, and loads the model. */
  async #prepare(
    base: Pick<Run, 'assets' | 'server' | 'signal' | 'options' | 'folder' | 'report'>,
    audioPath: string,
  ): Promise<Run> {
    const { server, signal, options, folder, report } = base
    const modelPath = this.#whisperModelPath
    // An ordinary error, so `transcribe` reports it as `auto-error` and hands the file to whisper.
    if (!modelPath) throw new Error('whisper-cli or the VAD model is missing')
    const wavPath = await transcodeToWav(audioPath, folder, { levelSpeech: this.deps.levelsSpeech(), signal })
    const durationSec = wavDuration(await readWavLayout(wavPath))
    report(0.03)

    const chosen = engineLanguage(options.language)
    const search = { modelPath, wavPath, durationSec, language: chosen, signal }
    const { regions, detected } = await this.deps.findSpeech(search)
    // No reason is given, because silence is not a failure of the engine.
    if (regions.length === 0) throw new WholeFileToWhisper({})
    // A choice made by the person is left alone; just a detected `ur` is read as Hindi, and only
    // where that is likelier.
    const isHindi = chosen === 'auto' && detected === 'ur' && this.deps.hindiOverUrdu()
    const heard = isHindi ? 'hi' : detected
    // Tested before the model is loaded, which would be wasted on a language it does not know.
    if (chosen === 'auto' && heard && !isKnownToModel(heard)) {
      throw new WholeFileToWhisper({ wholeFileReason: 'language-outside' })
    }
    report(0.1)

    const startedAt = performance.now()
    await server.start().catch((error: unknown) => {
      // An abort during the start also rejects it, and must not pass for a server that can't
      // start.
      signal.throwIfAborted()
      log.warn(`llama-server did not start: ${errorMessage(error).slice(0, START_ERROR_LENGTH)}`)
      throw new WholeFileToWhisper({ wholeFileReason: 'server-start' })
    })
    signal.throwIfAborted()
    // Null leaves the language to the model. What was detected is not passed on, except for Hindi.
    const hint = isHindi ? 'hi' : chosen === 'auto' ? null : chosen
    const modelLoadSec = secondsSince(startedAt)
    const fresh = { hasAnswer: false, restarts: 0, isServerGone: false }
    return { ...base, ...fresh, wavPath, durationSec, regions, detected, hint, modelLoadSec }
  }

  /**
   * Merges the answers of the model with whisper's rescue of the failed chunks. One rescued chunk
   * does not change the engine of the file: it stays `auto`, and the counts tell the rest.
   */
  async #assemble(run: Run, outcomes: Outcome[]) {
    const failed = outcomes.filter(({ fallback }) => fallback)
    // Whisper needs the memory that the model holds.
    if (failed.length > 0) await run.server.stop()
    const rescued = failed.length > 0 ? await this.#transcribeJoined(run, failed) : null
    const fallbacks: EngineRunStats['fallbacks'] = {}
    for (const { fallback } of failed) if (fallback) fallbacks[fallback] = (fallbacks[fallback] ?? 0) + 1
    // The language with the most seconds of speech wins. Failed chunks have none to offer, so when
    // all failed, whisper's language counts, then the detected one.
    const language =
      majorityLanguage(outcomes.map((outcome) => ({ language: outcome.language, seconds: outcome.speechSec }))) ??
      rescued?.language ??
      run.detected ??
      'en'
    // Whisper's segments can fall between those of the model, so the two lists are sorted
    // together.
    const segments = sortedByStart([...outcomes.flatMap((outcome) => outcome.segments), ...(rescued?.segments ?? [])])
    run.report(1)
    return {
      result: { language, duration_seconds: run.durationSec, segments, speech: run.regions },
      stats: {
        chunks: outcomes.length,
        autoChunks: outcomes.length - failed.length,
        fallbackChunks: failed.length,
        fallbacks,
        restarts: run.restarts,
        modelLoadSec: run.modelLoadSec,
      },
    }
  }

  /** One run of whisper for all the chunks that the model could not do. */
  async #transcribeJoined({ options, folder, wavPath, signal, report }: Run, chunks: TimeSpan[]) {
    const joinedPath = join(folder, 'fallback.wav')
    const reportRest = progressStep(report, 0.9, 1)
    await joinWav(wavPath, chunks, GAP_SEC, joinedPath)
    signal.throwIfAborted()
    // Whisper counts to 100, the reports here to 1. The last tenth of the progress is kept for
    // this run.
    const onProgress = (percent: number) => reportRest(percent / 100)
    const { language, segments } = await this.deps.whisper
      .transcribe(joinedPath, { ...options, onProgress })
      .catch((error: unknown) => {
        // Marked, so that `transcribe` does not send the whole file to the whisper that has just
        // failed.
        throw new WhisperFailure(error)
      })
    // Brings the times back to the file. With chunks 1-5 and 40-44 the second starts at 5 in the
    // joined sound, so 5.5 there becomes 40.5.
    return { language, segments: mapConcatSegments(segments, layoutConcat(chunks, GAP_SEC)) }
  }

  #withStats(
    result: WhisperTranscribeResult,
    given: Partial<EngineRunStats>,
    startedAt: number,
  ): WhisperTranscribeResult {
    // The defaults describe a file done by whisper alone; `given` comes last and overrides them.
    const engine: EngineRunStats = {
      engine: 'whisper',
      chunks: 0,
      autoChunks: 0,
      fallbackChunks: 0,
      fallbacks: {},
      language: result.language,
      audioSec: toTenths(result.duration_seconds),
      processingSec: secondsSince(startedAt),
      ...given,
    }
    log.info(`file -> ${engine.engine}${engine.wholeFileReason ? ` (${engine.wholeFileReason})` : ''}`)
    // A finished transcript must not be lost because its statistics could not be delivered.
    try {
      this.deps.report(engine)
    } catch (error) {
      log.warn('the statistics could not be reported:', error)
    }
    return { ...result, engine }
  }
}

/** Does not wait for the speakers: the chunks that turn out to hold one speaker are kept, and the others are redone. */
async function decodeWithTurns(run: Run): Promise<Outcome[]> {
  const { regions, durationSec, signal } = run
  // Undefined means that the speakers are not known yet; an empty list means that there is nothing
  // to wait for. It is an object so that the decoding loop sees the value arrive.
  const speakers: { turns?: SpeakerTurn[] } = {}
  // Without the speakers, the words are still worth having.
  const arrived = Promise.resolve(run.options.speakerTurns ?? [])
    .catch(() => [])
    .then((turns) => {
      speakers.turns = turns
    })
  // Gives a promise that is already settled one turn to deliver. Without it, speakers known in
  // advance would look late, and mixed chunks would be decoded twice.
  await nextTurn()
  if (speakers.turns) return decodeChunks(run, planChunks(regions, speakers.turns, durationSec))

  const early = await decodeChunks(run, planChunks(regions, [], durationSec), () => speakers.turns !== undefined)
  // The speakers may never arrive, so a cancel has to end the wait as well. The race ends quietly
  // either way, and the next line turns the abort into an error.
  await Promise.race([arrived, whenAborted(signal)])
  signal.throwIfAborted()
  const { kept, rest } = replanAfterTurns(early, regions, speakers.turns ?? [], durationSec)
  const redone = await decodeChunks(run, rest)
  // `kept` holds positions in `early`. The redone chunks are put at the end, so the caller has to
  // sort.
  return [...early.filter((_, index) => kept.includes(index)), ...redone]
}

/** In order, until `shouldStop` says that the plan is out of date. */
async function decodeChunks(run: Run, chunks: PlannedChunk[], shouldStop = () => false): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  for (const chunk of chunks) {
    // At least one chunk is decoded before the plan may be dropped.
    if (outcomes.length > 0 && shouldStop()) break
    run.signal.throwIfAborted()
    outcomes.push(await decodeChunk(run, chunk))
    // Decoding fills the progress from 0.1 to 0.9. In a file of 90 seconds, a chunk that ends at
    // 44 reports about 0.49.
    run.report(0.1 + 0.8 * (chunk.end / run.durationSec))
  }
  return outcomes
}

/**
 * A chunk that can't be used is returned with its reason instead of thrown, so the others go on
 * and `#assemble` collects it for whisper.
 */
async function decodeChunk(run: Run, chunk: PlannedChunk): Promise<Outcome> {
  const answer = await askServer(run, await readWavSlice(run.wavPath, chunk.start, chunk.end))
  const failed = (fallback: ChunkFallbackReason) => ({ ...chunk, segments: [], language: null, fallback })
  if (!answer) return failed('server-died')
  const { text, language, truncated } = answer
  const { routes, tier } = run.assets
  const isFirst = !run.hasAnswer
  run.hasAnswer = true
  // The first answer is the last chance to send the whole file to whisper, while little work is
  // lost. With a hint the language was settled earlier. An answer in such a language later on
  // changes nothing.
  if (isFirst && !run.hint && language && !routesToAuto(routes, tier, language)) {
    throw new WholeFileToWhisper({ wholeFileReason: 'language-routed' })
  }
  if (!text) return failed('empty')
  if (looksLikeLoop(text, chunk.speechSec, truncated)) return failed('repetition')
  return { ...chunk, segments: segmentsFromChunkText(text, chunk.start, chunk.end), language }
}

/** A server that dies is started once more for the same chunk. Null when it died again. */
async function askServer(run: Run, wav: Uint8Array): Promise<ChunkAnswer | null> {
  // Once the server is given up, the remaining chunks get null without a request.
  while (!run.isServerGone) {
    try {
      return await run.server.transcribe(wav, run.hint)
    } catch (error) {
      run.signal.throwIfAborted()
      // Anything but a dead server is unexpected and ends the automatic path for the file.
      if (!(error instanceof LlamaServerUnavailableError)) throw error
      log.warn(`llama-server died: ${errorMessage(error)}`)
      // At the first death `restarts` is 0, so `restart` runs and the loop asks again with the
      // same sound. At the second it is 1, and the server is given up without another start.
      run.isServerGone = run.restarts > 0 || !(await restart(run))
    }
  }
  return null
}

async function restart(run: Run): Promise<boolean> {
  // Counted before the outcome is known, so a start that fails uses up the one attempt too.
  run.restarts++
  return run.server.start().then(
    () => true,
    () => false,
  )
}

function whenAborted(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    // A signal that is already aborted fires no event, and the promise would stay pending.
    if (signal.aborted) resolve()
    else signal.addEventListener('abort', () => resolve(), { once: true })
  })
}

function secondsSince(startedAt: number): Seconds {
  return toTenths((performance.now() - startedAt) / SECOND)
}

/**
 * One decimal: 12.34 becomes 12.3.
 */
function toTenths(seconds: Seconds): Seconds {
  return Math.round(seconds * 10) / 10
}
