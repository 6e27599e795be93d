/** The gate before every request of the pages: what is kept on this computer stays here. */

import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { TranscriptListItem } from '@shared/cloud/transcripts'
import { isNonEmptyText, isRecord } from '@shared/json'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'

const FIELDS_WITH_IDS = ['transcriptId', 'transcriptIds', 'mediaId', 'sessionId', 'projectId', 'project_id']

type Scoped = Pick<TranscriptListItem, 'id' | 'syncScope'>

export class LocalItemInCloudRequestError extends Error {
  override name = 'LocalItemInCloudRequestError'

  constructor() {
    super('Something that is kept only on this computer cannot be named in a request to the cloud')
  }
}

/**
 * Throws for a local id, wherever it stands, and for a body that names a recording which was made private.
 * An address may still name such a recording: that is how it is read, deleted and given another level.
 */
export function assertCloudSafe(id: string | null, body?: unknown): void {
  const idsInBody = isRecord(body) ? FIELDS_WITH_IDS.flatMap((field) => body[field]).filter(isNonEmptyText) : []
  if ([id, ...idsInBody].some(isLocalOnlyTranscriptId) || namesPrivateRecording(idsInBody)) {
    throw new LocalItemInCloudRequestError()
  }
}

/** As far as this page knows, from the list or from a recording's detail. */
function namesPrivateRecording(ids: string[]): boolean {
  if (ids.length === 0) return false
  const named = new Set(ids)
  const listed = queryClient.getQueryData<Scoped[]>(queryKeys.transcripts)?.filter(({ id }) => named.has(id)) ?? []
  const details = ids.map((id) => queryClient.getQueryData<Scoped>(queryKeys.transcript(id)))
  return [...listed, ...details].some((known) => known?.syncScope === 'private' || known?.syncScope === 'local')
}
