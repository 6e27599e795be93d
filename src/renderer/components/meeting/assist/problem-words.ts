import type { MessageKey } from '@renderer/lib/i18n'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import type { assistWords } from './words'

export const PROBLEM_WORDS: Record<HelperProblem, MessageKey<typeof assistWords>> = {
  'no-model': 'meetingAiNoModel',
  'no-consent': 'meetingAiNoConsent',
  paused: 'meetingAiWaits',
  unreachable: 'meetingAiUnreachable',
  skipped: 'meetingAiBusy',
  failed: 'meetingAiNoAnswer',
  aborted: 'meetingAiNoAnswer',
}
