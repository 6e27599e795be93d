/** Binds the steps after the save to the engines and the database. */
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { markReadyForSync } from '@main/database/sync/pending-sync-states'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { AutoEnrich } from '@main/offline/enrich/summary/auto-enrich'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { applyVocabularyToStagingFile } from '@main/offline/text/vocabulary/auto-applied'
import { readSpellingTerms } from '@main/offline/text/vocabulary/terms'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import type { FinalPassNeeds } from '../final-pass/final-transcript-runner'
import { checkTranscript } from './check-step'
import { type PostPersistOutcome, type PostPersistStep, runLivePostPersistSteps } from './post-persist-steps'
import { readRowState, type SavedRecording } from './saved-recording'
import { clearSpeakersPending, findSpeakers, storeSpeakers } from './speakers-step'

const log = createLogger('persistLiveLocalRecording')

const BREADCRUMB_CATEGORY = 'offline_post_persist'

/** Suggests known voices for a recording's speakers. */
export type MatchVoices = (id: StagingId) => Promise<{ ok: boolean; code?: string } | 'NOT_STARTED' | 'TIMED_OUT'>

export interface FinishNeeds extends FinalPassNeeds {
  summaries: Pick<AutoEnrich, 'maybeAutoEnrich' | 'localChaptersWithoutSummary'>
  matchVoices?: MatchVoices
}

/** Never rejects. */
export function finishRecording(needs: FinishNeeds, recording: SavedRecording): Promise<PostPersistOutcome> {
  const { db, matchVoices } = needs
  const { clientStagingId, wavPath } = recording
  return runLivePostPersistSteps({
    segments: recording.segments,
    signal: recording.signal,
    ...(wavPath && {
      finalTranscript: () => checkTranscript(needs, recording, wavPath),
      diarize: (segments) => findSpeakers(needs, recording, segments),
    }),
    writeDiarizedStagingJson: (segments) => storeSpeakers(db, recording, segments),
    clearSpeakersPending: () => clearSpeakersPending(db, recording),
    applyVocabulary: () => applyVocabulary(db, recording),
    matchVoices: matchVoices && (() => suggestVoices(matchVoices, clientStagingId)),
    autoEnrich: makeLiveAutoEnrichStep(needs, recording),
    markReadyForSync() {
      if (markReadyForSync(db, recording.userId, clientStagingId)) emitLocalRecordingsChanged()
    },
    onFailure: (step, error) => reportFailure(clientStagingId, step, errorMessage(error)),
  })
}

/** The summary reads the lines from the file, so it gets them with their speakers and spellings. */
function makeLiveAutoEnrichStep({ db, summaries }: FinishNeeds, recording: SavedRecording): () => Promise<void> {
  const { userId, clientStagingId, stagingJsonPath, signal } = recording
  const stored = { userId, clientStagingId, stagingJsonPath }
  return async () => {
    if (readSetting(db, 'local_summary_after_meeting') === 'false') summaries.localChaptersWithoutSummary(stored)
    else await summaries.maybeAutoEnrich({ ...stored, abortSignal: signal, skipWhenTooShort: true })
  }
}

async function applyVocabulary(db: Db, recording: SavedRecording): Promise<void> {
  const stillOurs = () => readRowState(db, recording) === 'enriching'
  const count = await applyVocabularyToStagingFile({ ...recording, terms: readSpellingTerms(db), stillOurs })
  if (count > 0) addBreadcrumb({ category: BREADCRUMB_CATEGORY, message: 'live_vocabulary_applied', data: { count } })
}

async function suggestVoices(matchVoices: MatchVoices, id: StagingId): Promise<void> {
  const result = await matchVoices(id)
  if (typeof result === 'string') log.warn(`voice suggestions skipped for ${id}: ${result}`)
  else if (!result.ok) log.warn(`voice suggestions skipped for ${id}: ${result.code}`)
}

function reportFailure(sessionId: StagingId, step: PostPersistStep, message: string): void {
  if (step === 'flip')
    log.error(`markReadyForSync failed for ${sessionId} -- row may be stuck in 'enriching': ${message}`)
  else log.warn(`deferred ${step} failed for ${sessionId} (transcript already persisted): ${message}`)
  addBreadcrumb({
    category: BREADCRUMB_CATEGORY,
    message: `live_post_persist_${step.replace('-', '_')}_failed`,
    level: step === 'flip' ? 'error' : 'warning',
    data: { sessionId, message },
  })
}
