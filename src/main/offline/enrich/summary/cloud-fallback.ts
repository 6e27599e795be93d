/** What the automatic summary expects of the area that asks the cloud. */
import type { SummaryRequest } from './local-summary'

export type CloudFallbackOutcome =
  | 'persisted'
  | 'unavailable'
  | 'failed'
  | `skipped_${'disabled' | 'private' | 'no_auth' | 'no_model' | 'forbidden' | 'validation' | 'rate_limited'}`

/** Asks the cloud-AI gate first. When it stores a summary it pushes the completion; any other outcome is pushed for it. */
export type TryCloudFallback = (request: SummaryRequest & { abortSignal: AbortSignal }) => Promise<CloudFallbackOutcome>
