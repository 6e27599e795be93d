import { userRouter } from '@cloud/areas/account/user-router'
import { readBody } from '@cloud/http/input'
import type { Store } from '@cloud/store/store'
import { REVIEW_OUTCOMES, type ReviewOutcome, type ReviewOutcomeReport } from '@shared/cloud/feedback'
import * as z from 'zod'

export const feedbackRoutes = userRouter().post('/feedback/review/outcome', async (c) => {
  const { outcome }: ReviewOutcomeReport = await readBody(c, { outcome: z.enum(REVIEW_OUTCOMES) })
  recordReviewOutcome(c.var.store, c.var.user.id, outcome)
  return c.json({ success: true })
})

/** Only a person's latest answer is kept. */
function recordReviewOutcome(store: Store, userId: string, outcome: ReviewOutcome): void {
  const sql = 'INSERT OR REPLACE INTO review_outcomes (user_id, outcome, reported_at) VALUES (?, ?, now())'
  store.run(sql, userId, outcome)
}
