export const REVIEW_OUTCOMES = ['clicked', 'dismissed'] as const
export type ReviewOutcome = (typeof REVIEW_OUTCOMES)[number]

/** `POST /feedback/review/outcome`: what the person did when asked to rate the application. */
export interface ReviewOutcomeReport {
  outcome: ReviewOutcome
}
