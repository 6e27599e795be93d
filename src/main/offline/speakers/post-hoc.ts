/** Finds the speakers of a recording that already has its text: after a live recording, or on request. */

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import { mergeSegmentSpeakers } from '@node/speakers/align'
import type { DiarizationModelPaths, DiarizationProvider, DiarizeOptions } from '@node/speakers/diarization-provider'
import { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { errorCode, errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { resolveDiarizationModelPaths } from './model-paths'
import { recordDiarizePace } from './pace'
import { splitSegmentsAtSpeakerTurns } from './split-lines'

const log = createLogger('post-hoc-diarization')

interface DiarizableSegment {
  start: Seconds
  end: Seconds
  text: string
  /** The live turn that the line came from. */
  turnOrder?: number
  speaker?: string
}

interface PostHocOptions extends Pick<DiarizeOptions, 'onProgress' | 'signal'> {
  db: Db
  /** Holds the finished WAV backups of live recordings. */
  recordingsDir: string
  wavPathOverride?: string
  modelPaths?: DiarizationModelPaths
  diarizerFactory?: () => DiarizationProvider
  numSpeakers?: number | null
  maxSpeakers?: number | null
}

/** Never throws. Returns the very list that it was given when no speakers were found, for whatever reason. */
export async function attributeSpeakersPostHoc<Segment extends DiarizableSegment>(
  sessionId: string,
  segments: Segment[],
  options: PostHocOptions,
): Promise<Segment[]> {
  const wavPath = options.wavPathOverride ?? join(options.recordingsDir, `completed-${sessionId}.wav`)
  if (segments.length === 0 || !existsSync(wavPath)) return segments
  try {
    const models = options.modelPaths ? JSON.stringify(options.modelPaths) : resolveDiarizationModelPaths(options.db)
    const turns = models ? await findTurns(wavPath, models, options) : []
    return turns.length > 0 ? mergeSegmentSpeakers(splitSegmentsAtSpeakerTurns(segments, turns), turns) : segments
  } catch (error) {
    if (errorCode(error) !== 'CANCELLED') log.warn(`no speakers for ${sessionId}: ${errorMessage(error)}`)
    return segments
  }
}

async function findTurns(wavPath: string, models: string, options: PostHocOptions) {
  const { diarizerFactory, onProgress, signal, numSpeakers, maxSpeakers } = options
  const diarizer = diarizerFactory?.() ?? new SherpaOnnxDiarizer({ onFinished: recordDiarizePace })
  try {
    await diarizer.load(models)
    return await diarizer.diarize(wavPath, {
      onProgress,
      signal,
      numSpeakers: numSpeakers ?? undefined,
      maxSpeakers: maxSpeakers ?? undefined,
    })
  } finally {
    await diarizer.unload()
  }
}
