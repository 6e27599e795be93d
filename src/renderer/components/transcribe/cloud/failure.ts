import { sentenceIn } from '@renderer/lib/errors'
import { describeUploadError } from '@renderer/lib/upload/errors'
import type { UploadPhase } from '@renderer/lib/upload/queue-item'
import type { Import } from '../imports'

/** What the service itself says is shown only when it was written for a person. */
export function describeCloudFailure(
  error: unknown,
  phase?: UploadPhase | null,
): Pick<Import, 'error' | 'errorDetail'> {
  const { message, detail } = describeUploadError(error, phase)
  return { error: message, errorDetail: (detail && sentenceIn(detail)) || undefined }
}
