import type { LocalRecordingDetail, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { readLocalActionItems } from '@main/database/local/action-items'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import { parseStagingPath, readStagingFile } from '@main/files/staging-file'
import { errorCode, errorMessage } from '@shared/errors'
import { type IpcResult, refusal } from '@shared/results'
import { cleanSuggestedName } from './names'

const FILE_MISSING = refusal('NOT_FOUND', 'The recording file is missing')

export async function readLocalRecording(
  db: Db,
  row: OfflineSyncRow,
): Promise<IpcResult<LocalRecordingDetail, 'READ_FAILED'>> {
  const path = parseStagingPath(row.staging_json_path, row.client_staging_id)
  if (!path) return FILE_MISSING
  const enrichment = getLocalEnrichment(db, row.client_staging_id)
  try {
    const file = await readStagingFile(path)
    const isPending = file.speakersPending === true
    // The work on the speakers ended without rewriting the file, so the names in it were only a first guess.
    const wasAbandoned = isPending && row.state !== 'enriching'
    return {
      ...file,
      ok: true,
      speakersPending: isPending && !wasAbandoned,
      speakerNames: wasAbandoned ? {} : (file.speakerNames ?? {}),
      suggestedName: cleanSuggestedName(enrichment?.suggestedTranscriptName),
      actionItems: readLocalActionItems(enrichment?.parsedActionItems),
      createdAt: row.created_at,
    }
  } catch (error) {
    return errorCode(error) === 'ENOENT' ? FILE_MISSING : refusal('READ_FAILED', errorMessage(error))
  }
}
