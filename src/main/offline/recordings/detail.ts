import type { LocalRecordingDetail, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { readLocalActionItems } from '@main/database/local/action-items'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import { cleanSuggestedName } from './names'
import { readStagingFile } from './staging-file'

export async function readLocalRecording(db: Db, row: OfflineSyncRow): Promise<LocalRecordingDetail> {
  const file = await readStagingFile(row.staging_json_path, row.client_staging_id)
  const enrichment = getLocalEnrichment(db, row.client_staging_id)
  const isPending = file.speakersPending === true
  // The work on the speakers ended without rewriting the file, so the names in it were only a first guess.
  const wasAbandoned = isPending && row.state !== 'enriching'
  return {
    ...file,
    speakersPending: isPending && !wasAbandoned,
    speakerNames: wasAbandoned ? {} : (file.speakerNames ?? {}),
    suggestedName: cleanSuggestedName(enrichment?.suggestedTranscriptName),
    actionItems: readLocalActionItems(enrichment?.parsedActionItems),
    createdAt: row.created_at,
  }
}
