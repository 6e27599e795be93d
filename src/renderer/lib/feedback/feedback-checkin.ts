/** Asking for feedback. The service decides when a person may be asked, and counts each time. */

import { fetchWithAuth, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { parseDate } from '@renderer/lib/dates'
import {
  type CheckinAnswer,
  FEEDBACK_PLATFORM,
  type FeedbackClaim,
  type FeedbackEligibility,
  type FeedbackKind,
  type ReviewOutcome,
} from '@shared/cloud/feedback'
import { MINUTE } from '@shared/time/durations'

/** A rating is asked for only while a finished transcript is still fresh. */
const REVIEW_RECENT_MS = 30 * MINUTE
/** Clocks differ a little. */
const MOST_AHEAD_MS = 5 * MINUTE

export const claimReviewRequest = () => claim('review')
export const claimCheckin = () => claim('checkin')

/** True when the person may be asked now, which must then happen. Never rejects. */
async function claim(kind: FeedbackKind): Promise<boolean> {
  try {
    const path = withQuery(apiPath`/feedback/${kind}/eligibility`, { platform: FEEDBACK_PLATFORM })
    const { eligible } = await readJsonWithLimit<Partial<FeedbackEligibility>>(path)
    if (eligible !== true) return false
    const body = { platform: FEEDBACK_PLATFORM }
    return (await sendJson<Partial<FeedbackClaim>>('POST', apiPath`/feedback/${kind}/shown`, body)).claimed === true
  } catch {
    return false
  }
}

export async function postCheckinAnswer(answer: CheckinAnswer): Promise<void> {
  await sendJson('POST', apiPath`/feedback/checkin/answer`, answer)
}

/** Not awaited: a lost report only means that the request for a rating comes again sooner. */
export function postReviewOutcome(outcome: ReviewOutcome): void {
  const request = { method: 'POST', body: JSON.stringify({ outcome }) }
  fetchWithAuth(apiPath`/feedback/review/outcome`, request).catch(() => {})
}

interface ListedTranscript {
  status?: string
  createdAt?: string
  updatedAt?: string
}

/** Whether the newest recording of all has just finished. */
export function newestCompletedRecently(rows: readonly ListedTranscript[], now = Date.now()): boolean {
  const timeOf = (date: unknown) => parseDate(date)?.getTime() ?? Number.NaN
  const dated = rows.filter(({ createdAt }) => !Number.isNaN(timeOf(createdAt)))
  const [first, ...others] = dated
  if (!first) return false
  const newest = others.reduce((best, row) => (timeOf(row.createdAt) > timeOf(best.createdAt) ? row : best), first)
  if (newest.status && newest.status !== 'completed') return false
  const age = now - timeOf(newest.updatedAt ?? newest.createdAt)
  return age <= REVIEW_RECENT_MS && age > -MOST_AHEAD_MS
}
