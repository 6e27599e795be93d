/*
 * Builds the automatic engine as one service: a `LlamaEngine` that runs the program, an
 * `AutoEngineSetup` that says what can be used, and the handlers through which its status is read
 * and its choice changed. For a given whisper transcriber it makes an `AutoEngineTranscriber` that
 * asks the setup, through callbacks, whether it is on and which files it has. After start-up a
 * timer resumes unfinished downloads, and `stop` ends the handlers, the timer and the engine.
 * Figures of a run go to the cloud service only with consent.
 */
import { offlineAutoEngine } from '@bridge/namespaces/offline/auto-engine'
import { requestCloud } from '@main/cloud/client'
import { getDatabase } from '@main/database/connection'
import { getSetting } from '@main/database/settings'
import { isCrashReportingEnabled } from '@main/diagnostics/consent'
import type { Service } from '@main/lifecycle'
import { LlamaEngine } from '@main/offline/engine/llama-engine'
import { getSileroVadModelPath } from '@main/offline/engine/paths'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { serve } from '@main/serve'
import { createLogger } from '@node/log'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import type { ClientEvent } from '@shared/cloud/events'
import { errorMessage } from '@shared/errors'
import type { EngineRunStats } from '@shared/models/auto-engine'
import { MINUTE, SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { LEVELLED_CHUNKS_SETTING, levelledChunksOn } from '../whisper/chunks'
import { findSpeech } from '../whisper/find-speech'
import { WhisperCli } from '../whisper/whisper-cli'
import { AutoEngineTranscriber, type SpeechSearch } from './auto-engine-transcriber'
import { decideHindiOverUrdu, readLanguageContext } from './languages'
import { AutoEngineSetup } from './setup'

export interface AutoEngine extends Service {
  /** Puts the automatic engine before `whisper`. */
  createAutoEngineTranscriber(whisper: WhisperTranscriber): WhisperTranscriber
  /** What the next file takes on the graphics card; 0 when whisper gets it. */
  getVramMb(): Promise<number>
}

interface Needs {
  hardware: Hardware
  models: ModelDownloadService
}

const RESUME_FIRST_DELAY_MS = 20 * SECOND
const RESUME_RETRY_MS = MINUTE
/**
 * The first check comes after 20 seconds and the others a minute apart, so the tenth falls a
 * little past nine minutes, and then it gives up.
 */
const RESUME_MAX_CHECKS = 10

const ENGINE_EVENT_NAME = 'local_engine_run'
const LANGUAGE_LENGTH = 16
const FALLBACKS_LENGTH = 200

const log = createLogger('auto-engine')

export function startAutoEngine({ hardware, models }: Needs): AutoEngine {
  const engine = new LlamaEngine(hardware)
  const setup = new AutoEngineSetup({
    hardware,
    models,
    engine,
    // Without a database, this area starts all the same.
    get db() {
      return getDatabase()
    },
  })
  const stopServing = serve(offlineAutoEngine, {
    status: () => setup.getAutoEngineStatus(),
    prepare: () => setup.prepareAutoEngine(),
    set: { args: [z.enum(['auto', 'whisper'])], run: (_, choice) => setup.setChoice(choice) },
  })
  // Does nothing until `afterStartUp` replaces it, so `stop` can be called before that.
  let stopResuming = () => {}
  return {
    getVramMb: () => setup.getVramMb(),
    createAutoEngineTranscriber: (whisper) =>
      new AutoEngineTranscriber({
        whisper,
        isEnabled: setup.isAutoEngineOn,
        resolveAssets: setup.resolveAssets,
        findSpeech: findSpeechWithWhisper,
        // Read at each call, so a changed setting counts without a restart.
        levelsSpeech: () => levelledChunksOn(getSetting(LEVELLED_CHUNKS_SETTING)),
        hindiOverUrdu: () => decideHindiOverUrdu(readLanguageContext()).rerunAsHindi,
        report: postEngineEvent,
      }),
    afterStartUp() {
      stopResuming = scheduleAutoEngineResume(setup)
    },
    stop() {
      stopServing()
      stopResuming()
      return engine.stop()
    },
  }
}

/** Asks again while it is too early to tell, as before the sign-in. Returns what ends it. */
function scheduleAutoEngineResume(setup: AutoEngineSetup): () => void {
  let timer: NodeJS.Timeout | undefined
  let isStopped = false
  const schedule = (checksLeft: number, delayMs: number) => {
    // Clearing the timer can't reach a check that is already waiting for its answer; this keeps
    // such a check from scheduling another after the stop.
    if (isStopped || checksLeft === 0) return
    // `unref` lets the process end while a check is still pending.
    timer = setTimeout(async () => {
      if ((await setup.checkAutoEngineResume()) === 'retry') schedule(checksLeft - 1, RESUME_RETRY_MS)
    }, delayMs).unref()
  }
  schedule(RESUME_MAX_CHECKS, RESUME_FIRST_DELAY_MS)
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

async function findSpeechWithWhisper(search: SpeechSearch) {
  const vadModelPath = getSileroVadModelPath()
  // An error, because an empty result would look like a file without speech.
  if (!vadModelPath) throw new Error('whisper-cli or the VAD model is missing')
  return findSpeech({ ...search, cli: new WhisperCli('auto-engine') }, vadModelPath, 4)
}

/** Says which engine did how much of a file, and nothing of what was said. Only with the person's consent. */
function postEngineEvent(stats: EngineRunStats): void {
  if (!isCrashReportingEnabled()) return
  const body: ClientEvent = { name: ENGINE_EVENT_NAME, properties: engineEventProperties(stats) }
  // Not awaited, so a slow or failed request neither delays nor fails the caller.
  requestCloud('/api/v1/protected/events', { method: 'POST', body, timeoutMs: 10 * SECOND }).catch((error: unknown) =>
    log.info(`engine event not sent: ${errorMessage(error)}`),
  )
}

function engineEventProperties(stats: EngineRunStats): Record<string, string | number> {
  // Reasons with a count of 0 are left out: { a: 2, b: 0 } becomes "a:2".
  const fallbacks = Object.entries(stats.fallbacks).flatMap(([reason, count]) =>
    count > 0 ? `${reason}:${count}` : [],
  )
  // Undefined values are dropped at the end but a 0 stays, so a run without restarts still reports
  // that. An empty list of fallbacks is made undefined to drop out too.
  const optional = {
    reason: stats.wholeFileReason,
    tier: stats.tier,
    language: stats.language?.slice(0, LANGUAGE_LENGTH),
    fallbacks: fallbacks.join(',').slice(0, FALLBACKS_LENGTH) || undefined,
    restarts: stats.restarts,
    audio_sec: stats.audioSec,
    processing_sec: stats.processingSec,
    model_load_sec: stats.modelLoadSec,
  }
  return {
    engine: stats.engine,
    chunks: stats.chunks,
    auto_chunks: stats.autoChunks,
    fallback_chunks: stats.fallbackChunks,
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== undefined)),
  }
}
