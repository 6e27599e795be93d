/** The account's record of first steps. */

import { useAuthStore } from '@renderer/lib/account/auth-store'
import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { OnboardingAnswers, OnboardingRecord, ReportedStep } from '@shared/cloud/onboarding'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { summarizeChecklist } from './checklist'

export const ONBOARDING_UPDATED_EVENT = 'onboarding-updated'
/** Opens the welcome again. */
export const REPLAY_WELCOME_EVENT = 'quorvel:replay-welcome'

declare global {
  interface WindowEventMap {
    [REPLAY_WELCOME_EVENT]: Event
    [ONBOARDING_UPDATED_EVENT]: Event
  }
}

const ONBOARDING_QUERY_KEY = ['onboarding']

/** What this page has sent since it was loaded, each as its user and step. */
const sent = new Set<string>()

/** Writes down that the person has done something for the first time. Returns whether this call did; never rejects. */
export async function markOnboardingItem(step: ReportedStep): Promise<boolean> {
  const userId = useAuthStore.getState().user?.id
  const guard = `${userId}:${step}`
  if (!userId || sent.has(guard)) return false
  sent.add(guard)
  try {
    await sendJson('PATCH', apiPath`/onboarding/checklist`, { checklist: { [step]: new Date().toISOString() } })
  } catch (error) {
    sent.delete(guard)
    console.warn(`[onboarding] could not mark ${step}:`, error)
    return false
  }
  window.dispatchEvent(new Event(ONBOARDING_UPDATED_EVENT))
  return true
}

export async function saveOnboardingAnswers(answers: OnboardingAnswers): Promise<void> {
  await sendJson('PUT', apiPath`/onboarding/answers`, answers)
  window.dispatchEvent(new Event(ONBOARDING_UPDATED_EVENT))
}

async function readRecord(): Promise<OnboardingRecord> {
  const { checklist, job, captionsFirst } =
    await readJsonWithLimit<Partial<OnboardingRecord>>(apiPath`/onboarding/checklist`)
  return { checklist: isRecord(checklist) ? checklist : {}, job: job ?? null, captionsFirst: captionsFirst === true }
}

/** `record` is undefined until it was read, and when it can't be. */
export function useOnboardingState() {
  const queries = useQueryClient()
  const isSignedIn = useAuthStore(({ user }) => user !== null)
  useWindowEvent(ONBOARDING_UPDATED_EVENT, () => {
    void queries.invalidateQueries({ queryKey: ONBOARDING_QUERY_KEY })
  })
  const { data: record, isPending } = useQuery({
    queryKey: ONBOARDING_QUERY_KEY,
    queryFn: readRecord,
    enabled: isSignedIn,
    staleTime: MINUTE,
    retry: false,
  })
  return { record, isPending, ...summarizeChecklist(record?.checklist ?? {}) }
}
