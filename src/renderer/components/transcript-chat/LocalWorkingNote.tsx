/*
 * Draws the status line for a local answer, with a clock that moves on as useNow ticks.
 */
import { useT } from '@renderer/lib/i18n'
import { useQuestionWait } from '@renderer/lib/local-mode/use-question-wait'
import { useNow } from '@renderer/lib/use-now'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Cpu } from 'lucide-react'
import { useState } from 'react'
import { recordingChatWords } from './words'

/** What this computer does for the answer, or what the question waits for, and since when. */
export function LocalWorkingNote({ isOnCpu }: { isOnCpu?: boolean }) {
  const { t } = useT(recordingChatWords)
  const now = useNow(SECOND)
  // useState keeps only the first value, so the clock starts at zero and a new mount starts it
  // afresh.
  const [startedAt] = useState(now)
  const waitingText = useQuestionWait()
  // A waiting text wins over both working texts. The time is hidden from screen readers, so the
  // status is not read out each second.
  return (
    <div role="status" data-testid="chat-local-working" className="flex items-start gap-2 text-small text-tx2">
      <Cpu aria-hidden className="mt-0.5 size-4 shrink-0" />
      <p className="text-pretty">
        {waitingText ?? t(isOnCpu ? 'localAiOnCpu' : 'txChatLocalWorking')}{' '}
        <time aria-hidden data-testid="chat-local-elapsed" className="text-tx3 tabular-nums">
          {clockText((now - startedAt) / SECOND)}
        </time>
      </p>
    </div>
  )
}
