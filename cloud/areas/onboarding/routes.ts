/** The first steps of an account, and what its owner came for. */

import { userRouter } from '@cloud/areas/account/user-router'
import { readDirectory } from '@cloud/areas/people/directory'
import { readBody } from '@cloud/http/input'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import {
  FOUND_STEPS,
  type OnboardingAnswers,
  type OnboardingRecord,
  type OnboardingStep,
  REFERRALS,
  REPORTED_STEPS,
  USE_CASES,
} from '@shared/cloud/onboarding'
import * as z from 'zod'

const reportedSteps = z.partialRecord(z.enum(REPORTED_STEPS), z.iso.datetime())

export const onboardingRoutes = userRouter()
  .get('/onboarding/checklist', (c) => {
    const { store, user } = c.var
    addSteps(store, user.id, findSteps(store, user.id))
    return c.json(readRecord(store, user.id))
  })
  .patch('/onboarding/checklist', async (c) => {
    const { store, user } = c.var
    const { checklist } = await readBody(c, { checklist: reportedSteps })
    addSteps(store, user.id, checklist)
    return c.json(readRecord(store, user.id))
  })
  .put('/onboarding/answers', async (c) => {
    const { store, user } = c.var
    const { useCases, referral }: OnboardingAnswers = await readBody(c, {
      useCases: z.array(z.enum(USE_CASES)).max(USE_CASES.length),
      referral: z.enum(REFERRALS).nullable(),
    })
    store.run(
      'INSERT OR REPLACE INTO onboarding_answers (user_id, use_cases_json, referral) VALUES (?, ?, ?)',
      user.id,
      JSON.stringify(useCases),
      referral,
    )
    return c.json(readRecord(store, user.id))
  })

/** A step that is there already keeps its time. */
function addSteps(store: Store, userId: string, steps: OnboardingRecord['checklist']): void {
  for (const [step, takenAt] of Object.entries(steps)) {
    store.run(
      'INSERT OR IGNORE INTO onboarding_steps (user_id, step, taken_at) VALUES (?, ?, ?)',
      userId,
      step,
      takenAt,
    )
  }
}

/** What the account's recordings and chats show. It is written down, because they may be deleted again. */
function findSteps(store: Store, userId: string): OnboardingRecord['checklist'] {
  const { transcripts, questions } = store.one<{ transcripts: number; questions: number }>(
    `SELECT EXISTS (
              SELECT 1 FROM transcripts JOIN work_sessions AS session ON session.id = session_id
              WHERE user_id = :userId AND status = 'completed'
            ) AS transcripts,
            EXISTS (
              SELECT 1 FROM chat_messages JOIN chat_sessions AS chat ON chat.id = chat_session_id
              WHERE user_id = :userId AND role = 'user'
            ) AS questions`,
    { userId },
  )
  const hasNames = transcripts && readDirectory(store, userId).meetings.some(({ speakers }) => speakers.length > 0)
  const found = { first_transcript: transcripts, first_speaker_name: hasNames, first_question: questions }
  return Object.fromEntries(FOUND_STEPS.filter((step) => found[step]).map((step) => [step, store.timeIn(0)]))
}

function readRecord(store: Store, userId: string): OnboardingRecord {
  const steps = store.all<{ step: OnboardingStep; taken_at: string }>(
    'SELECT step, taken_at FROM onboarding_steps WHERE user_id = ?',
    userId,
  )
  const answers = store.get<{ use_cases_json: string }>(
    'SELECT use_cases_json FROM onboarding_answers WHERE user_id = ?',
    userId,
  )
  const useCases = parseTexts(answers?.use_cases_json ?? '')
  const hasFiles = useCases.some((useCase) => useCase === 'podcasts' || useCase === 'video')
  return {
    checklist: Object.fromEntries(steps.map(({ step, taken_at }) => [step, taken_at])),
    job: useCases.length === 0 ? null : hasFiles ? 'file' : 'record',
    captionsFirst: useCases.includes('accessibility'),
  }
}
