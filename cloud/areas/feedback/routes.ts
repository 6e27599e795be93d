/** Whether a person may be asked for feedback, and what they say. */

import { randomUUID } from 'node:crypto'
import { userRouter } from '@cloud/areas/account/user-router'
import type { User } from '@cloud/areas/account/users'
import { countFinishedTranscripts } from '@cloud/areas/transcripts/transcripts'
import { readBody, readQuery, text } from '@cloud/http/input'
import { invalid } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  CHECKIN_COMMENT_MAX,
  CHECKIN_MOODS,
  type CheckinAnswer,
  FEEDBACK_KINDS,
  type FeedbackClaim,
  type FeedbackEligibility,
  type FeedbackKind,
  REVIEW_OUTCOMES,
  type ReviewOutcome,
  type ReviewOutcomeReport,
} from '@shared/cloud/feedback'
import { DAY } from '@shared/time/durations'
import * as z from 'zod'

/** Nobody is asked before they know the application, or again soon. */
const LEAST_ACCOUNT_AGE = 7 * DAY
const LEAST_RECORDINGS = 3
const PAUSE: Record<FeedbackKind, number> = { review: 120 * DAY, checkin: 90 * DAY }

const platform = text(50, 1)

export const feedbackRoutes = userRouter()
  .get('/feedback/:kind/eligibility', (c) => {
    readQuery(c, 'platform', platform)
    const reasons = reasonsNotToAsk(c.var.store, c.var.user, readKind(c.req.param('kind')))
    return c.json<FeedbackEligibility>({ eligible: reasons.length === 0, reasons })
  })
  .post('/feedback/:kind/shown', async (c) => {
    const { store, user } = c.var
    const kind = readKind(c.req.param('kind'))
    const request = await readBody(c, { platform })
    // Two windows may have found that they may ask; only one of them does.
    const claim = store.transaction<FeedbackClaim>(() => {
      const reasons = reasonsNotToAsk(store, user, kind)
      if (reasons.length > 0) return { claimed: false, reasons }
      const id = randomUUID()
      store.run(
        'INSERT INTO feedback_requests (id, user_id, kind, platform, asked_at) VALUES (?, ?, ?, ?, now())',
        id,
        user.id,
        kind,
        request.platform,
      )
      return { claimed: true, id }
    })
    return c.json(claim)
  })
  .post('/feedback/checkin/answer', async (c) => {
    const { mood, comment }: CheckinAnswer = await readBody(c, {
      mood: z.enum(CHECKIN_MOODS),
      comment: text(CHECKIN_COMMENT_MAX).optional(),
    })
    c.var.store.run(
      'INSERT INTO checkin_answers (id, user_id, mood, comment, answered_at) VALUES (?, ?, ?, ?, now())',
      randomUUID(),
      c.var.user.id,
      mood,
      comment?.trim() || null,
    )
    return c.json({ success: true })
  })
  .post('/feedback/review/outcome', async (c) => {
    const { outcome }: ReviewOutcomeReport = await readBody(c, { outcome: z.enum(REVIEW_OUTCOMES) })
    recordReviewOutcome(c.var.store, c.var.user.id, outcome)
    return c.json({ success: true })
  })

function readKind(name: string): FeedbackKind {
  const kind = FEEDBACK_KINDS.find((known) => known === name)
  if (!kind) throw invalid(`kind must be one of ${FEEDBACK_KINDS.join(', ')}`)
  return kind
}

function reasonsNotToAsk(store: Store, user: User, kind: FeedbackKind): string[] {
  const askedSince = 'SELECT 1 FROM feedback_requests WHERE user_id = ? AND kind = ? AND asked_at > ?'
  const hasRated = "SELECT 1 FROM review_outcomes WHERE user_id = ? AND outcome = 'clicked'"
  const { total } = countFinishedTranscripts(store, user.id, user.created_at)
  return [
    user.created_at > store.timeIn(-LEAST_ACCOUNT_AGE) && 'new_account',
    total < LEAST_RECORDINGS && 'few_recordings',
    store.get(askedSince, user.id, kind, store.timeIn(-PAUSE[kind])) && 'asked_recently',
    kind === 'review' && store.get(hasRated, user.id) && 'answered',
  ].filter((reason) => typeof reason === 'string')
}

/** Only a person's latest answer is kept. */
function recordReviewOutcome(store: Store, userId: string, outcome: ReviewOutcome): void {
  const sql = 'INSERT OR REPLACE INTO review_outcomes (user_id, outcome, reported_at) VALUES (?, ?, now())'
  store.run(sql, userId, outcome)
}
