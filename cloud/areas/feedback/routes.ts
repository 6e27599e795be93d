import { userRouter } from '@cloud/areas/account/user-router'
import { readBody } from '@cloud/http/input'
import { REVIEW_OUTCOMES, type ReviewOutcomeReport } from '@shared/cloud/feedback'
import * as z from 'zod'
import { recordReviewOutcome } from './review-outcomes'

export const feedbackRoutes = userRouter().post('/feedback/review/outcome', async (c) => {
  const { outcome }: ReviewOutcomeReport = await readBody(c, { outcome: z.enum(REVIEW_OUTCOMES) })
  recordReviewOutcome(c.var.store, c.var.user.id, outcome)
  return c.json({ success: true })
})
