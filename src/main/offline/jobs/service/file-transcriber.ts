import type { TranscriptionProgressEvent, TranscriptionResult } from '@bridge/namespaces/offline/transcribe'
import type { Db } from '@main/database/statements'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { recordLocalPace } from '@main/offline/activity/pace'
import type { JobPatience } from '@main/offline/llm/queue/job'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { speakerEmbeddingRow } from '@main/offline/speakers/model-paths'
import { AUDIO_PROBLEMS, recogniseAudioProblem } from '@main/offline/transcribe/audio/problems'
import { TranscodeError, transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import type { ReportProgress } from '@main/offline/transcribe/whisper/progress'
import { prepareWorkingAudio } from '@main/offline/transcribe/whisper/working-audio'
import { createLogger } from '@node/log'
import { readWavLayout, SAMPLE_RATE, wavDuration } from '@node/speech/wav-file'
import { AppError, cancelledError, errorMessage, isCancelled } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { languageWhisperModelId } from '@shared/models/speech-models'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import type { OfflineTranscriptionService, TranscriptionRequest } from './transcription-service'

export interface FileTranscription extends ModelChoice, SourceAudio {
  language?: string | null
  beamSize?: number
  onProgress(progress: FileProgress): void
}

interface Needs {
  db: Db
  service: OfflineTranscriptionService
  activity: LocalTranscriptionActivity
  /** Unloads the language model if the speech model needs its video memory. */
  makeRoomFor(sttModelId: string, patience: JobPatience): Promise<void>
}

interface ModelChoice {
  sttModelId: string
  diarizationModelId?: string
  embeddingModelId?: string
}

/** The service's events, and before them those of the conversion. */
type FileProgress = TranscriptionProgressEvent | { stage: 'converting' | 'loading_models'; percent: number }

/** Converting is quick beside recognition, but an hour of video still takes a while. */
const CONVERSION_POINTS = 5

/**
 * How long a file waits for the language model to finish what it writes, as a share of the sound. About as long as the
 * transcription takes: a short memo is there at once.
 */
const PATIENCE = 0.1

const log = createLogger('hub-transcribe')

interface SourceAudio {
  audioPath: string
  /** Takes only the beginning. */
  maxDurationSeconds?: Seconds
  /** A temporary folder for the working copy of the sound. The caller deletes it. */
  folder: string
  signal: AbortSignal
}

/** Takes any audio or video file and model ids to the transcription service. */
export class FileTranscriber {
  constructor(private readonly needs: Needs) {}

  async transcribe(file: FileTranscription): Promise<{ result: TranscriptionResult; workingAudioPath: string }> {
    const { db, service, activity } = this.needs
    const startedAt = performance.now()
    const generalModelPath = requireSpeechModelPath(db, file.sttModelId)
    const ofLanguage = resolveLanguageModel(db, file.language)
    const models = {
      sttModelPath: ofLanguage?.modelPath ?? generalModelPath,
      fallbackModelPath: ofLanguage ? generalModelPath : undefined,
      diarizationModelPath: resolveHubDiarizationModelPath(db, file),
    }
    const bar = shareProgressBar(file.onProgress)
    activity.beginLocalTranscription()
    try {
      const audioPath = await preTranscode(file, bar.onConversion)
      bar.onConverted()
      const convertedAt = performance.now()
      const atMostMs = toMilliseconds(PATIENCE * wavDuration(await readWavLayout(audioPath)))
      await this.needs.makeRoomFor(ofLanguage?.modelId ?? file.sttModelId, { atMostMs, signal: file.signal })
      const waitedMs = performance.now() - convertedAt
      const request = { ...models, audioPath, language: file.language ?? undefined, beamSize: file.beamSize }
      const result = await runTranscribeWithCancelBridge(service, file.signal, request, bar.onTranscription).catch(
        (error: unknown) => {
          // The models may be on a drive that was unplugged meanwhile.
          if (!isCancelled(error)) requireSpeechModelPath(db, file.sttModelId)
          throw error
        },
      )
      recordLocalPace({ audioSec: result.duration_seconds, workMs: performance.now() - startedAt - waitedMs })
      return { result, workingAudioPath: audioPath }
    } finally {
      activity.endLocalTranscription()
    }
  }
}

function requireSpeechModelPath(db: Db, modelId: string): string {
  const path = getReadyModelPath(db, modelId)
  if (path) return path
  throw new AppError('NO_MODEL', FAILURE_SENTENCES.speechModelMissing)
}

/** The JSON text that the diarizer takes, or null unless both models were asked for and are ready. */
function resolveHubDiarizationModelPath(db: Db, { diarizationModelId, embeddingModelId }: ModelChoice) {
  if (!diarizationModelId || !embeddingModelId) return null
  const segmentation = getReadyModelPath(db, diarizationModelId)
  const embedding = speakerEmbeddingRow(db, embeddingModelId)?.file_path
  return segmentation && embedding ? JSON.stringify({ segmentation, embedding }) : null
}

/** The whisper model that was trained for this language, when there is one and it can be loaded now. */
function resolveLanguageModel(
  db: Db | null,
  language: string | null | undefined,
): { modelId: string; modelPath: string } | null {
  const modelId = languageWhisperModelId(language)
  const modelPath = db && modelId && getReadyModelPath(db, modelId)
  return modelId && modelPath ? { modelId, modelPath } : null
}

/** Waits until the service is free, then makes one call that `signal` can cancel. The service is idle when it settles. */
async function runTranscribeWithCancelBridge(
  service: OfflineTranscriptionService,
  signal: AbortSignal,
  request: TranscriptionRequest,
  onProgress: (event: TranscriptionProgressEvent) => void,
): Promise<TranscriptionResult> {
  while (service.isBusy && !signal.aborted) await service.whenCallEnded()
  if (signal.aborted) throw cancelledError()
  const cancel = () => service.cancelActive()
  const stopForwarding = service.on('progress', onProgress)
  signal.addEventListener('abort', cancel)
  try {
    return await service.transcribe(request)
  } finally {
    signal.removeEventListener('abort', cancel)
    stopForwarding()
  }
}

/** Gives the start of one bar to the conversion of a file, if it needs one, and the rest to its transcription. */
function shareProgressBar(send: (progress: FileProgress) => void) {
  let converted = 0
  return {
    onConversion(share: number): void {
      converted = Math.max(converted, Math.round(Math.min(1, share) * CONVERSION_POINTS))
      send({ stage: 'converting', percent: converted })
    },
    onConverted: () => send({ stage: 'loading_models', percent: converted }),
    onTranscription(event: TranscriptionProgressEvent): void {
      send({ ...event, percent: converted + Math.floor((event.percent * (100 - converted)) / 100) })
    },
  }
}

/**
 * Returns a 16 kHz mono WAV in `folder`. Both engines read this one copy, so the work no longer needs the person's file,
 * which may be removed at any time.
 */
async function preTranscode(source: SourceAudio, report: ReportProgress): Promise<string> {
  const { audioPath, folder, signal, maxDurationSeconds } = source
  try {
    const seconds = maxDurationSeconds ?? (await durationOfOtherWavFormat(audioPath))
    if (seconds === null) return await prepareWorkingAudio(audioPath, folder, signal, report)
    const onProgress = (done: Seconds) => report(seconds ? done / seconds : 0)
    return await transcodeToWav(audioPath, folder, { signal, maxDurationSeconds, onProgress })
  } catch (cause) {
    if (signal.aborted) throw cancelledError()
    const reason = cause instanceof TranscodeError ? cause.detail.reason : 'unknown'
    log.warn(`pre-transcode failed (reason=${reason}):`, errorMessage(cause))
    throw new AppError('PRE_TRANSCODE_FAILED', explain(cause), { cause })
  }
}

/** Null unless it is a WAV that whisper reads as it is, but the diarizer does not. */
async function durationOfOtherWavFormat(path: string): Promise<Seconds | null> {
  const layout = await readWavLayout(path).catch(() => null)
  return layout && (layout.sampleRate !== SAMPLE_RATE || layout.channels !== 1) ? wavDuration(layout) : null
}

function explain(error: unknown): string {
  if (error instanceof TranscodeError) return error.message
  return AUDIO_PROBLEMS[recogniseAudioProblem(errorMessage(error)) ?? 'CONVERSION_FAILED']
}
