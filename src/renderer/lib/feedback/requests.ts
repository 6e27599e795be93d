import { fetchWithAuth } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { ReviewOutcome } from '@shared/cloud/feedback'

/** Not awaited: a lost report only means that the request for a rating comes again sooner. */
export function postReviewOutcome(outcome: ReviewOutcome): void {
  const request = { method: 'POST', body: JSON.stringify({ outcome }) }
  fetchWithAuth(apiPath`/feedback/review/outcome`, request).catch(() => {})
}
