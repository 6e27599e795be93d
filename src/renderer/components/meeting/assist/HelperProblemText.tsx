/*
 * Turns the reason why an AI helper gave no answer into a sentence. The reason picks a message key
 * from a table, and for a missing model a link to the Local Mode settings is joined to the text.
 */
import { Button } from '@renderer/components/ui/Button'
import { type MessageKey, useT, withElementAfter } from '@renderer/lib/i18n'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { openLocalModeSettings } from '@renderer/meeting/ai/local-ai-gate'
import { assistWords } from './words'

/**
 * The Record type makes the compiler ask for a text whenever a new problem is added. A failed and
 * an aborted run read the same.
 */
const PROBLEM_WORDS: Record<HelperProblem, MessageKey<typeof assistWords>> = {
  'no-model': 'meetingAiNoModel',
  'no-consent': 'meetingAiNoConsent',
  paused: 'meetingAiWaits',
  unreachable: 'meetingAiUnreachable',
  skipped: 'meetingAiBusy',
  failed: 'meetingAiNoAnswer',
  aborted: 'meetingAiNoAnswer',
}

/** Why an AI helper has no answer, with the way out where there is one. */
export function HelperProblemText({ problem }: { problem: HelperProblem }) {
  const { t } = useT(assistWords)
  // For the other problems the second argument is false, and no button is drawn.
  return (
    <>
      {withElementAfter(
        t(PROBLEM_WORDS[problem]),
        problem === 'no-model' && (
          <Button variant="link" className="text-[length:inherit]" onClick={openLocalModeSettings}>
            {t('meetingAiOpenSettings')}
          </Button>
        ),
      )}
    </>
  )
}
