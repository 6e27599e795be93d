import { oneOf, readBody } from '@cloud/http/input'
import { userRouter } from '@cloud/http/router'
import { REVIEW_OUTCOMES, type ReviewOutcomeReport } from '@shared/cloud/feedback'
import { recordReviewOutcome } from './review-outcomes'

export const feedbackRoutes = userRouter().post('/feedback/review/outcome', async (c) => {
  const { outcome } = await readBody<ReviewOutcomeReport>(c, { outcome: oneOf(REVIEW_OUTCOMES) })
  recordReviewOutcome(c.var.store, c.var.user.id, outcome)
  return c.json({ success: true })
})
