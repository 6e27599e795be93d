/** The questions that are offered for one click. */
import type { MessageKey, MessageValues } from '@renderer/lib/i18n'
import { MINUTE } from '@shared/time/durations'
import { CATCH_UP_WINDOW_MS } from './transcript'
import type { AskPhase } from './types'
import type { askWords } from './words'

/** From this many characters on, a meeting is well under way. */
const LONG_TRANSCRIPT = 5000

/** A question to press. Its label is what is asked, so a French chip asks in French. */
export interface Chip {
  id: string
  labelKey: MessageKey<typeof askWords>
  labelValues?: MessageValues
  /** The chip rewrites the notes. That can be told from the words in English only. */
  edit?: boolean
}

export const CATCH_UP_CHIP: Chip = {
  id: 'catch-up',
  labelKey: 'meetingAskChipCatchUp',
  labelValues: { minutes: CATCH_UP_WINDOW_MS / MINUTE },
}

const EARLY: Chip[] = [
  CATCH_UP_CHIP,
  { id: 'agenda', labelKey: 'meetingAskChipAgenda' },
  { id: 'sections', labelKey: 'meetingAskChipSetUpSections' },
  { id: 'key-points', labelKey: 'meetingAskChipKeyPoints' },
  { id: 'summary', labelKey: 'meetingAskChipSummarizeSoFar' },
]

const UNDER_WAY: Chip[] = [
  CATCH_UP_CHIP,
  { id: 'last-minutes', labelKey: 'meetingAskChipSummarizeMinutes', labelValues: { minutes: 10 } },
  { id: 'actions', labelKey: 'meetingAskChipActionsSoFar' },
  { id: 'questions', labelKey: 'meetingAskChipSuggestQuestions' },
]

const AFTER: Chip[] = [
  { id: 'concise', labelKey: 'meetingAskChipConcise', edit: true },
  { id: 'email', labelKey: 'meetingAskCmdEmailLabel' },
  { id: 'extract-actions', labelKey: 'meetingAskCmdActionsLabel' },
  { id: 'slack', labelKey: 'meetingAskCmdSlackLabel' },
]

/** Always one of three arrays, so a store selector may return it. */
export function getSuggestions(phase: AskPhase, transcriptLength: number): readonly Chip[] {
  if (phase === 'after') return AFTER
  return transcriptLength < LONG_TRANSCRIPT ? EARLY : UNDER_WAY
}
