import { useT } from '@renderer/lib/i18n'
import { useNow } from '@renderer/lib/use-now'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Cpu } from 'lucide-react'
import { useState } from 'react'
import { recordingChatWords } from './words'

/** For how long this computer has been working on the answer. */
export function LocalWorkingNote({ isOnCpu }: { isOnCpu?: boolean }) {
  const { t } = useT(recordingChatWords)
  const now = useNow(SECOND)
  const [startedAt] = useState(now)
  return (
    <div role="status" data-testid="chat-local-working" className="flex items-start gap-2 text-small text-tx2">
      <Cpu aria-hidden className="mt-0.5 size-4 shrink-0" />
      <p className="text-pretty">
        {t(isOnCpu ? 'localAiOnCpu' : 'txChatLocalWorking')}{' '}
        <time aria-hidden data-testid="chat-local-elapsed" className="text-tx3 tabular-nums">
          {clockText((now - startedAt) / SECOND)}
        </time>
      </p>
    </div>
  )
}
