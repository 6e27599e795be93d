import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { HelperFailure } from '@renderer/meeting/ai/helper-run'
import { polishNotes } from '@renderer/meeting/ai/helpers'
import { openLocalModeSettings } from '@renderer/meeting/ai/local-ai-gate'
import { readRunOptions } from '@renderer/meeting/ai/meeting-context'
import { PROBLEM_WORDS } from './problem-words'
import { assistWords } from './words'

/** The `onEnhanceSelection` of the meeting's editors. */
export async function enhanceSelection(originalText: string, replaceWith: (newText: string) => void): Promise<void> {
  const rewritten = await polishNotes({ notes: originalText, style: 'clearer' }, { ...readRunOptions(), onFailure })
  if (rewritten) replaceWith(rewritten)
}

function onFailure({ problem }: HelperFailure): void {
  const { t } = getT(assistWords)
  notify('warning', t('meetingEnhanceSelectionFailed'), {
    body: t(PROBLEM_WORDS[problem]),
    action: problem === 'no-model' ? { label: t('meetingAiOpenSettings'), onClick: openLocalModeSettings } : undefined,
  })
}
