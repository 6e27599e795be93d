/** Compares the speakers of a recording here with the voices that the person's account or this computer knows. */
import { createHash } from 'node:crypto'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { VoiceMatchAnswer } from '@bridge/namespaces/offline/voice'
import { readVoiceMatches, storeVoiceMatches, type VoiceMatch } from '@main/database/local/voice-matches'
import { listVoiceprints, readLocalVoiceSettings, type Voiceprint } from '@main/database/local/voiceprints'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { cleanupTranscodedWav, transcodeToWav16kMono } from '@main/offline/transcribe/audio/transcode'
import { type DeviceVoice, isDeviceVoiceId, listDeviceOnly, loadDeviceVoiceVectors } from '@main/voice/device-voices'
import { createLogger } from '@node/log'
import type { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import type { VoiceSuggestion } from '@shared/cloud/local-recordings'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { cleanThresholds, voiceMatchRule } from '@shared/live-speakers/stored-voices'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { readSpeakerNames } from '@shared/speakers/names'
import { cosineSimilarity } from '@shared/speakers/vectors'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import {
  applyLocalVoiceAutoNames,
  readVoiceAutoNamed,
  refuseVoiceName,
  stillNamed,
  wasNamedByVoice,
} from './auto-names'
import { greedyAssign, readVoiceTurns, selectVoiceRanges, type VoiceScore } from './compare'

const log = createLogger('voice-local')

/** The summary waits for the names, but never longer. */
const MATCH_AFTER_SAVE_WAIT_MS = 2 * MINUTE

/**
 * `#match` and `#measure` take these functions out of the object at each run and call them bare.
 * They must therefore work without `this`, and a replaced one takes effect from the next run.
 */
interface MatcherNeeds {
  db: Db
  getUserId(): UserId | null
  /** A busy computer has other things to do. */
  isRecording(): boolean
  /** Null while it is not here. */
  getModelPath(): string | null
  /**
   * Called on each measurement that finds no model, so it can be called again before the model has
   * arrived.
   */
  startModelDownload(): void
  embedSpeakers: SherpaOnnxDiarizer['embedSpeakers']
}

type MatchOutcome = VoiceMatchAnswer | 'TIMED_OUT'

export class LocalVoiceMatcher {
  /**
   * Matches that are queued or under way, by user and recording. An entry goes away once its
   * answer settles, so a later request starts afresh.
   */
  readonly #running = new Map<string, Promise<VoiceMatchAnswer>>()
  /**
   * The tail of the queue. The next match starts when this settles.
   */
  #last: Promise<unknown> = Promise.resolve()

  constructor(private readonly needs: MatcherNeeds) {}

  /** Never rejects. Recordings are matched one after the other; two requests for one share the answer. */
  match(stagingId: StagingId): Promise<VoiceMatchAnswer> {
    // Taken when the request comes in, because the queue may run it much later. `#match` checks
    // that the same user is still there.
    const userId = this.needs.getUserId()
    if (!userId) return Promise.resolve({ ok: false, code: 'NO_USER' })
    const id = `${userId} ${stagingId}`
    const running = this.#running.get(id)
    if (running) return running
    // The `catch` keeps the queue alive: if `answer` could reject, the next recording's `then`
    // would be skipped and it would fail as well. The `finally` runs asynchronously, hence after
    // the `set` below, even when the queue is empty.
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
    // Timing out cancels nothing. The match keeps its place in the queue and still writes its
    // names and stores its result.
    const answer = this.match(stagingId)
    return (await settlesWithin(answer, waitMs)) ? answer : 'TIMED_OUT'
  }

  /** The person says that the speaker is somebody else. */
  async refuse(userId: UserId, stagingId: StagingId, label: string, name: string): Promise<void> {
    // The refused name joins the names already given by voice. From then on it is not suggested
    // for this label, and `pickLocalAutoNames` gives it to no speaker of this recording. Without a
    // row, nothing is written.
    const row = getSyncRowByStagingId(this.needs.db, userId, stagingId)
    if (row) await refuseVoiceName(row.staging_json_path, stagingId, { label, name })
  }

  async #match(userId: UserId, stagingId: StagingId): Promise<VoiceMatchAnswer> {
    const { db, getUserId, isRecording } = this.needs
    const row = getSyncRowByStagingId(db, userId, stagingId)
    // The user may have changed while this match waited in the queue.
    if (!row || getUserId() !== userId) return { ok: false, code: 'NOT_FOUND' }
    if (!isVoiceRecognitionOn(db, userId)) return { ok: false, code: 'OFF' }
    // Voices of the account and voices kept on this computer count alike; one of either kind is
    // enough to go on.
    if (listVoiceprints(db, userId).length + listDeviceOnly(db, userId).length === 0) {
      return { ok: false, code: 'NO_VOICEPRINT' }
    }
    // Comes before the look at stored matches, so during a recording even a finished comparison is
    // answered with `BUSY`.
    if (isRecording()) return { ok: false, code: 'BUSY' }

    const file = await readStagingFile(row.staging_json_path, stagingId)
    const { speakers, voiceprints, rule, key } = planComparison(db, userId, file)
    // With a stored result for this key, the costly measurement is skipped, but `#finish` still
    // runs. That way names that had to wait, for example while the speakers were pending, can be
    // given by a later call.
    let matches = readVoiceMatches(db, userId, stagingId, key)
    if (!matches) {
      // Null means that the model is missing: nothing is stored, and the next call tries again. An
      // empty list is a result and goes on to be stored without matches.
      const vectors = await this.#measure(row, speakers)
      if (!vectors) return { ok: false, code: 'BUSY' }
      // The plan holds just the id, name and person key of these voices, so their vectors are
      // loaded here, when they are needed for scoring.
      const onlyHere = await loadDeviceVoiceVectors(db, userId)
      matches = greedyAssign(scoreAll(vectors, [...voiceprints, ...onlyHere.map(toVoiceprint)]), rule)
      // A voice that was forgotten meanwhile must leave no trace.
      if (planComparison(db, userId, file).key !== key) return { ok: false, code: 'BUSY' }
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
      // The `await` matters: without it, `finally` would remove the audio while it is still being
      // read. An error passes through after the cleanup and becomes `FAILED` in `match`.
      return await embedSpeakers(wavPath, modelPath, speakers)
    } finally {
      await cleanupTranscodedWav(wavPath)
    }
  }

  /** Names whom the rules allow to name, and suggests the others. */
  async #finish(row: OfflineSyncRow, file: StagingTranscript, matches: VoiceMatch[]): Promise<VoiceMatchAnswer> {
    const { db } = this.needs
    const { user_id: userId, client_staging_id: stagingId, staging_json_path: path } = row
    // Looks the row up at each call, since the state can change before the staging file is
    // written.
    const isEnriching = () => getSyncRowByStagingId(db, userId, stagingId)?.state === 'enriching'
    const named = await applyLocalVoiceAutoNames({ path, stagingId, isEnriching }, file, matches)
    // A name in `done` that its speaker no longer carries was taken back. It is left out here, and
    // `wasNamedByVoice` leaves it out of the suggestions too.
    const autoNamed = stillNamed(named.done, named.speakerNames)
    // `speakerNames` is present just when this run wrote names. A second run over the same matches
    // adds none and answers with `autoNamed` alone.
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

/** What the account is told of a recording's voices along with its words. */
export function listVoiceSuggestions(db: Db, userId: UserId, file: StagingTranscript): VoiceSuggestion[] {
  if (!isVoiceRecognitionOn(db, userId)) return []
  // Reads what is stored and measures nothing. After a change of voices, thresholds or speaker
  // turns the key differs, and the list stays empty until the next match.
  const matches = readVoiceMatches(db, userId, file.clientStagingId, planComparison(db, userId, file).key) ?? []
  const done = readVoiceAutoNamed(file.voiceAutoNamed)
  const named = stillNamed(done, readSpeakerNames(file.speakerNames))
  // Unlike the answer of `#finish`, this keeps a name given by voice as long as the speaker
  // carries it. Once it is taken back or refused, it is dropped. Voices kept on this computer are
  // filtered out by their id.
  return matches
    .filter(({ profileId }) => !isDeviceVoiceId(profileId))
    .filter((match) => !wasNamedByVoice(done, match) || wasNamedByVoice(named, match))
    .map(({ label, name, confidence, profileId }) => ({ label, name, confidence, profileId }))
}

function isVoiceRecognitionOn(db: Db, userId: UserId): boolean {
  const { optedIn, available } = readLocalVoiceSettings(db, userId)
  return optedIn && available
}

/** The key changes with everything that the answer depends on. */
function planComparison(db: Db, userId: UserId, { segments, durationSeconds, language }: StagingTranscript) {
  // The ranges stand for the transcript in the key: editing the words changes nothing, but moving
  // a turn or giving a line to another speaker can change it.
  const speakers = selectVoiceRanges(readVoiceTurns(segments, durationSeconds))
  const voiceprints = listVoiceprints(db, userId)
  const onlyHere = listDeviceOnly(db, userId).map(({ id, name, personKey }) => [id, name, personKey])
  const { thresholds } = readLocalVoiceSettings(db, userId)
  // The rule depends on the language and the number of voices as well as on the thresholds, so
  // adding a voice can turn the same score into a weaker match.
  const rule = voiceMatchRule(cleanThresholds(thresholds), language, voiceprints.length + onlyHere.length)
  const key = createHash('sha256')
    .update(JSON.stringify([speakers, voiceprints, onlyHere, rule]))
    .digest('base64url')
  return { speakers, voiceprints, rule, key }
}

/**
 * As an `invitee`, such a voice can name a speaker by itself if the match is high and clear.
 */
function toVoiceprint({ id, name, personKey, model, vector }: DeviceVoice): Voiceprint {
  return { profileId: id, kind: 'invitee', name, person: personKey, model, vector }
}

/**
 * One score for each pair of speaker and voiceprint: two speakers and two voices make four. A
 * speaker without a vector gets no scores and so no match.
 */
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
