import { isRecord } from '@shared/json'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'

const FIELDS_WITH_IDS = ['transcriptId', 'transcriptIds', 'mediaId', 'sessionId', 'projectId', 'project_id']

export class LocalItemInCloudRequestError extends Error {
  override name = 'LocalItemInCloudRequestError'

  constructor() {
    super('Something that is kept only on this computer cannot be named in a request to the cloud')
  }
}

/** Throws when the id, or an id in the body, is of something that exists only on this computer. */
export function assertCloudSafe(id: string | null, body?: unknown): void {
  const idsInBody = isRecord(body) ? FIELDS_WITH_IDS.flatMap((field) => body[field]) : []
  const namesLocalItem = [id, ...idsInBody].some((each) => typeof each === 'string' && isLocalOnlyTranscriptId(each))
  if (namesLocalItem) throw new LocalItemInCloudRequestError()
}
