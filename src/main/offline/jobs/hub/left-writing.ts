/** Goes on with the summaries of files that an earlier process had transcribed, and was still writing about. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getLocalEnrichmentRow } from '@main/database/local/enrichment'
import { findTranscribeJobOfRecording } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import { recordingOfRow } from '@main/offline/enrich/recording'
import type { AutoEnrich } from '@main/offline/enrich/summary/auto-enrich'
import { untilSignedIn } from '@main/session'
import { releaseForSync } from './hub-job'
import type { WorkerNeeds } from './needs'
import { PANEL_OF_SURFACE } from './options'

interface Needs extends Pick<WorkerNeeds, 'db' | 'matchVoices'> {
  summaries: Pick<AutoEnrich, 'maybeAutoEnrich' | 'localChaptersWithoutSummary'>
}

/** The sync waits for these recordings from now on. Returns the slow rest of the work. */
export function claimLeftWriting(needs: Needs, unfinished: OfflineSyncRow[]): () => Promise<unknown> {
  const ofFiles = unfinished.filter(({ surface, trashed_at }) => surface && surface in PANEL_OF_SURFACE && !trashed_at)
  const claimed = ofFiles.filter((row) => parkRowForRetranscribe(needs.db, row.user_id, row.client_staging_id).parked)
  return () => Promise.all(claimed.map((row) => finishWriting(needs, row)))
}

async function finishWriting({ db, matchVoices, summaries }: Needs, row: OfflineSyncRow): Promise<void> {
  const recording = recordingOfRow(row)
  try {
    await untilSignedIn(row.user_id)
    await matchVoices?.(row.client_staging_id)
    if (hasSummary(db, row)) summaries.localChaptersWithoutSummary(recording)
    else await summaries.maybeAutoEnrich(recording)
  } finally {
    releaseForSync(db, recording)
  }
}

/** A file that is transcribed again still has the summary of the first time. */
function hasSummary(db: Db, { user_id: userId, client_staging_id: id }: OfflineSyncRow): boolean {
  const writtenAt = getLocalEnrichmentRow(db, id)?.generated_at ?? 0
  return writtenAt > (findTranscribeJobOfRecording(db, userId, id)?.started_at ?? 0)
}
