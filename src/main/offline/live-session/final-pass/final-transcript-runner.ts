/** Runs the final pass on a saved WAV with the model that files are transcribed with, and lists it as local work. */
import { setTimeout as sleep } from 'node:timers/promises'
import { runInBackground } from '@main/background'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { getInstalledEngineBackendKind } from '@main/offline/engine/meta'
import { whisperOnGraphicsCard } from '@main/offline/hardware/fast-mode-default'
import type { LocalWorkStep, LocalWorkTracker } from '@main/offline/jobs/local-work/tracker'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import type { StagingId, UserId } from '@shared/ids'
import { isStreamingAsrModelId } from '@shared/models/speech-models'
import type { TranscriptCheck } from '@shared/recordings/transcript'
import type { Seconds } from '@shared/time/durations'
import { type PassResult, runFinalTranscriptPass } from './final-transcript-pass'
import type { PassSegment } from './lines'
import { learnPassSpeed, passSpeedOnThisComputer, readLearnedSpeeds } from './speed'
import type { Turn } from './turns'
import { WindowTranscriber } from './window-transcriber'

export interface FinalPassNeeds {
  db: Db
  activity: LocalTranscriptionActivity
  tracker: LocalWorkTracker
  makeTranscriber(): WhisperTranscriber
  /** Unloads the language model if this speech model needs its room. */
  releaseGpu(sttModelId: string): Promise<void>
}

export interface FinalPassModel {
  modelId: string
  modelPath: string
}

interface FinalTranscriptRequest extends Pick<LocalWorkStep, 'subject' | 'followedBy'> {
  userId: UserId
  clientStagingId: StagingId
  wavPath: string
  durationSec: Seconds
  language: string
  liveSttModelId: string | null
  segments: PassSegment[]
  onState?(state: TranscriptCheck): unknown
  /** Transcribes the whole recording again, however long that takes. */
  redo?: { model: FinalPassModel }
  turn?: Turn
  signal?: AbortSignal
}

/** Returns null when no model is ready. */
export async function runLiveFinalTranscript(
  needs: FinalPassNeeds,
  request: FinalTranscriptRequest,
): Promise<PassResult | null> {
  const model = request.redo?.model ?? resolveFinalPassModel(needs.db, request.liveSttModelId)
  if (!model) return null
  const { modelId, modelPath } = model
  const { activity } = needs
  const gpu = whisperOnGraphicsCard(getInstalledEngineBackendKind() === 'gpu')
  const transcriber = needs.makeTranscriber()
  const releaseGpu = () => needs.releaseGpu(modelId)
  const windows = new WindowTranscriber(request, { transcriber, modelPath, activity, releaseGpu })
  const entry = createWorkEntry(needs.tracker, request)
  try {
    const result = await runFinalTranscriptPass({
      durationSec: request.durationSec,
      segments: request.segments,
      speed: passSpeedOnThisComputer(modelId, gpu, readLearnedSpeeds()),
      forceFull: request.redo !== undefined,
      signal: request.signal,
      isMeetingRecording: () => activity.isLiveLocalTranscriptionActive(),
      transcribeWindow: (window, onProgress) => windows.transcribe(window, onProgress),
      cancelRun: () => windows.cancel(),
      sleep,
      turn: request.turn,
      onState(state) {
        if (state.state === 'waiting') windows.pause()
        entry.show(state)
        runInBackground('[final-transcript] reporting the state', () => request.onState?.(state))
      },
    })
    const { audioSec, workMs } = windows.measured
    runInBackground('[final-transcript] storing the speed', () => learnPassSpeed(modelId, gpu, audioSec, workMs))
    return result
  } finally {
    entry.close()
    windows.pause()
    runInBackground('[final-transcript] unloading the engine', () => transcriber.unload())
  }
}

/** The model for files, else the live one. A streaming model can't transcribe a file. */
export function resolveFinalPassModel(db: Db, liveSttModelId: string | null): FinalPassModel | null {
  for (const modelId of [readSetting(db, 'offline_default_stt_model'), liveSttModelId]) {
    const modelPath = modelId && !isStreamingAsrModelId(modelId) && getReadyModelPath(db, modelId)
    if (modelId && modelPath) return { modelId, modelPath }
  }
  return null
}

function createWorkEntry(tracker: LocalWorkTracker, request: FinalTranscriptRequest) {
  const { userId, clientStagingId, subject, followedBy } = request
  const id = `check:${clientStagingId}`
  const task = request.redo ? 'transcribe' : 'check'
  let end: (() => void) | undefined
  return {
    show({ state, estimateMs, percent, startedAt }: TranscriptCheck): void {
      end ??= tracker.beginLocalWork({ id, userId, task, subject, clientStagingId, followedBy })
      const progress = { estimateMs, percent, ...(startedAt !== null && { startedAt }) }
      tracker.updateLocalWork(id, { state: state === 'checking' ? 'running' : 'waiting', ...progress })
    },
    close: () => end?.(),
  }
}
