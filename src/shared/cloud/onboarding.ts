/** What somebody new has done once. Of these only the application knows. */
export const REPORTED_STEPS = [
  'first_enhance',
  'local_mode_sample',
  'first_export',
  'welcome_seen',
  'next_meeting_prompt_dismissed',
  'celebrated',
] as const
/** These the service finds itself. */
export const FOUND_STEPS = ['first_transcript', 'first_speaker_name', 'first_question'] as const

export type ReportedStep = (typeof REPORTED_STEPS)[number]
export type OnboardingStep = ReportedStep | (typeof FOUND_STEPS)[number]

/** What people come for, as the welcome asks. */
export const USE_CASES = [
  'meetings',
  'sales',
  'interviews',
  'legal',
  'lectures',
  'research',
  'workshops',
  'podcasts',
  'video',
  'ideas',
  'accessibility',
  'exploring',
] as const
export type UseCase = (typeof USE_CASES)[number]

export const REFERRALS = [
  'search',
  'ai_assistant',
  'social_media',
  'word_of_mouth',
  'article',
  'podcast',
  'other',
] as const
export type Referral = (typeof REFERRALS)[number]

/** `PUT /onboarding/answers`; it replaces earlier ones. */
export interface OnboardingAnswers {
  useCases: UseCase[]
  referral: Referral | null
}

/** `GET /onboarding/checklist`. A `PATCH` sends the steps that were taken, and the first time of each stands. */
export interface OnboardingRecord {
  /** ISO times. A step that is absent was not taken. */
  checklist: Partial<Record<OnboardingStep, string>>
  /** What Home offers first, as the answers suggest. */
  job: 'file' | 'record' | null
  captionsFirst: boolean
}
