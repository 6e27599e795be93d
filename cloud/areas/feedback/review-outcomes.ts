import type { Store } from '@cloud/store/store'
import type { ReviewOutcome } from '@shared/cloud/feedback'

/** Only a person's latest answer is kept. */
export function recordReviewOutcome(store: Store, userId: string, outcome: ReviewOutcome): void {
  const sql = 'INSERT OR REPLACE INTO review_outcomes (user_id, outcome, reported_at) VALUES (?, ?, now())'
  store.run(sql, userId, outcome)
}
