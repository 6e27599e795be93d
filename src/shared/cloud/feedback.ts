/** `review` asks for a rating in the Microsoft Store, `checkin` how things are going. */
export const FEEDBACK_KINDS = ['review', 'checkin'] as const
export type FeedbackKind = (typeof FEEDBACK_KINDS)[number]

/** Names this application to the service, which also asks elsewhere. */
export const FEEDBACK_PLATFORM = 'desktop'

/** `GET /feedback/:kind/eligibility?platform=` */
export interface FeedbackEligibility {
  eligible: boolean
  /** Why not. */
  reasons: string[]
}

/** `POST /feedback/:kind/shown`: a granted claim is the record that the person was asked. */
export type FeedbackClaim = { claimed: true; id: string } | { claimed: false; reasons: string[] }

export const CHECKIN_MOODS = ['good', 'mixed', 'bad'] as const
export type CheckinMood = (typeof CHECKIN_MOODS)[number]

/** `POST /feedback/checkin/answer` */
export interface CheckinAnswer {
  mood: CheckinMood
  comment?: string
}

export const CHECKIN_COMMENT_MAX = 2000

export const REVIEW_OUTCOMES = ['clicked', 'dismissed'] as const
export type ReviewOutcome = (typeof REVIEW_OUTCOMES)[number]

/** `POST /feedback/review/outcome`: what the person did when asked to rate the application. */
export interface ReviewOutcomeReport {
  outcome: ReviewOutcome
}
