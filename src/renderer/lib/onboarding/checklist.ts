/** The first things to try, and what they earn. */

import type { RecordTab } from '@renderer/lib/navigation/hubs'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { PLACES } from '@renderer/lib/navigation/places'
import type { OnboardingRecord } from '@shared/cloud/onboarding'

export interface ChecklistItemDef {
  id:
    | 'first_transcript'
    | 'first_enhance'
    | 'first_speaker_name'
    | 'first_question'
    | 'local_mode_sample'
    | 'first_export'
  /** Points. */
  xp: number
  /** Where it is done. */
  route: string
  /** Which part of the Record page that is. */
  recordHubTab?: RecordTab
}

export const CHECKLIST_ITEMS: readonly ChecklistItemDef[] = [
  { id: 'first_transcript', xp: 30, route: PLACES.record.href, recordHubTab: 'meeting' },
  { id: 'first_enhance', xp: 25, route: PLACES.record.href, recordHubTab: 'meeting' },
  { id: 'first_speaker_name', xp: 20, route: PLACES.people.href },
  { id: 'first_question', xp: 20, route: PLACES.ask.href },
  { id: 'local_mode_sample', xp: 25, route: LOCAL_MODE_SETTINGS },
  { id: 'first_export', xp: 20, route: PLACES.all.href },
]

export const TOTAL_XP = CHECKLIST_ITEMS.reduce((sum, { xp }) => sum + xp, 0)

const LEVELS = [
  { from: 130, level: 'Master' },
  { from: 80, level: 'Expert' },
  { from: 40, level: 'Scribe' },
] as const

type Level = (typeof LEVELS)[number]['level'] | 'Newcomer'

export function getLevel(xp: number): Level {
  return LEVELS.find(({ from }) => xp >= from)?.level ?? 'Newcomer'
}

/** Takes the steps with their times, as the account keeps them. Other steps than the six count for nothing. */
export function summarizeChecklist(checklist: OnboardingRecord['checklist']) {
  const done = CHECKLIST_ITEMS.filter(({ id }) => checklist[id])
  const earnedXP = done.reduce((sum, { xp }) => sum + xp, 0)
  return {
    completedCount: done.length,
    earnedXP,
    level: getLevel(earnedXP),
    isAllComplete: done.length === CHECKLIST_ITEMS.length,
  }
}
