/** Compares the speakers of a recording here with the voices that the person's account knows. */
import { createHash } from 'node:crypto'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { VoiceMatchAnswer } from '@bridge/namespaces/offline/voice'
import { readVoiceMatches, storeVoiceMatches, type VoiceMatch } from '@main/database/local/voice-matches'
import { listVoiceprints, readLocalVoiceSettings, type Voiceprint } from '@main/database/local/voiceprints'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { cleanupTranscodedWav, transcodeToWav16kMono } from '@main/offline/transcribe/audio/transcode'
import { createLogger } from '@node/log'
import type { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { cleanThresholds, voiceMatchRule } from '@shared/live-speakers/stored-voices'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { cosineSimilarity } from '@shared/speakers/vectors'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { applyLocalVoiceAutoNames, stillNamed, wasNamedByVoice } from './auto-names'
import { greedyAssign, readVoiceTurns, selectVoiceRanges, type VoiceScore } from './compare'

const log = createLogger('voice-local')

/** The summary waits for the names, but never longer. */
const MATCH_AFTER_SAVE_WAIT_MS = 2 * MINUTE

interface MatcherNeeds {
  db: Db
  getUserId(): UserId | null
  /** A busy computer has other things to do. */
  isRecording(): boolean
  /** Null while it is not here. */
  getModelPath(): string | null
  startModelDownload(): void
  embedSpeakers: Pick<SherpaOnnxDiarizer, 'embedSpeakers'>['embedSpeakers']
}

export type MatchOutcome = VoiceMatchAnswer | 'TIMED_OUT'

export class LocalVoiceMatcher {
  readonly #running = new Map<string, Promise<VoiceMatchAnswer>>()
  #last: Promise<unknown> = Promise.resolve()

  constructor(private readonly needs: MatcherNeeds) {}

  /** Never rejects. Recordings are matched one after the other; two requests for one share the answer. */
  match(stagingId: StagingId): Promise<VoiceMatchAnswer> {
    const userId = this.needs.getUserId()
    if (!userId) return Promise.resolve({ ok: false, code: 'NO_USER' })
    const id = `${userId} ${stagingId}`
    const running = this.#running.get(id)
    if (running) return running
    const answer = this.#last
      .then(() => this.#match(userId, stagingId))
      .catch((error: unknown): VoiceMatchAnswer => {
        log.warn(`could not compare the voices of ${stagingId}: ${errorMessage(error)}`)
        return { ok: false, code: 'FAILED' }
      })
      .finally(() => this.#running.delete(id))
    this.#running.set(id, answer)
    this.#last = answer
    return answer
  }

  /** For work that goes on without the answer if it takes long. The match itself goes on too, and is kept. */
  async matchVoicesAfterSave(
    stagingId: StagingId,
    waitMs: Milliseconds = MATCH_AFTER_SAVE_WAIT_MS,
  ): Promise<MatchOutcome> {
    let timer: NodeJS.Timeout | undefined
    const tooLate = new Promise<'TIMED_OUT'>((resolve) => {
      timer = setTimeout(resolve, waitMs, 'TIMED_OUT')
      timer.unref()
    })
    const outcome = await Promise.race([this.match(stagingId), tooLate])
    clearTimeout(timer)
    return outcome
  }

  async #match(userId: UserId, stagingId: StagingId): Promise<VoiceMatchAnswer> {
    const { db, getUserId, isRecording } = this.needs
    const row = getSyncRowByStagingId(db, userId, stagingId)
    if (!row || getUserId() !== userId) return { ok: false, code: 'NOT_FOUND' }
    const { optedIn, available, thresholds } = readLocalVoiceSettings(db, userId)
    if (!optedIn || !available) return { ok: false, code: 'OFF' }
    const voiceprints = listVoiceprints(db, userId)
    if (voiceprints.length === 0) return { ok: false, code: 'NO_VOICEPRINT' }
    if (isRecording()) return { ok: false, code: 'BUSY' }

    const file = await readStagingFile(row.staging_json_path, stagingId)
    const speakers = selectVoiceRanges(readVoiceTurns(file.segments, file.durationSeconds))
    const rule = voiceMatchRule(cleanThresholds(thresholds), file.language, voiceprints.length)
    const key = digest([speakers, voiceprints, rule])
    let matches = readVoiceMatches(db, userId, stagingId, key)
    if (!matches) {
      const vectors = await this.#measure(row, speakers)
      if (!vectors) return { ok: false, code: 'BUSY' }
      matches = greedyAssign(scoreAll(vectors, voiceprints), rule)
      // A voice that was forgotten meanwhile must leave no trace.
      if (digest(listVoiceprints(db, userId)) !== digest(voiceprints)) return { ok: false, code: 'BUSY' }
      storeVoiceMatches(db, userId, stagingId, key, matches)
    }
    return this.#finish(row, file, matches)
  }

  /** Null while the model is not here. */
  async #measure(row: OfflineSyncRow, speakers: ReturnType<typeof selectVoiceRanges>) {
    const { getModelPath, startModelDownload, embedSpeakers } = this.needs
    if (speakers.length === 0 || !row.staging_audio_path) return []
    const modelPath = getModelPath()
    if (!modelPath) {
      startModelDownload()
      return null
    }
    const wavPath = await transcodeToWav16kMono(row.staging_audio_path)
    try {
      return await embedSpeakers(wavPath, modelPath, speakers)
    } finally {
      await cleanupTranscodedWav(wavPath)
    }
  }

  /** Names whom the rules allow to name, and suggests the others. */
  async #finish(row: OfflineSyncRow, file: StagingTranscript, matches: VoiceMatch[]): Promise<VoiceMatchAnswer> {
    const { db } = this.needs
    const { user_id: userId, client_staging_id: stagingId, staging_json_path: path } = row
    const isEnriching = () => getSyncRowByStagingId(db, userId, stagingId)?.state === 'enriching'
    const named = await applyLocalVoiceAutoNames({ path, stagingId, isEnriching }, file, matches)
    const autoNamed = stillNamed(named.done, named.speakerNames)
    return {
      ok: true,
      suggestions: matches
        .filter((match) => !wasNamedByVoice(named.done, match))
        .map(({ label, name, confidence }) => ({ label, name, confidence })),
      ...(autoNamed.length > 0 && { autoNamed }),
      ...(named.added > 0 && { speakerNames: named.speakerNames }),
    }
  }
}

function scoreAll(
  speakers: readonly { id: string; vector: readonly number[] | null }[],
  voiceprints: readonly Voiceprint[],
): VoiceScore[] {
  return speakers.flatMap(({ id: label, vector: voice }) =>
    voice
      ? voiceprints.map(({ vector, profileId, person, name, kind }) => {
          return { label, profileId, person, name, kind, score: cosineSimilarity(vector, voice) }
        })
      : [],
  )
}

function digest(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url')
}
