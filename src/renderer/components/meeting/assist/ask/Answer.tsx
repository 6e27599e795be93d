import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useRecentPress } from '@renderer/components/ui/use-recent-press'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useQuestionWait } from '@renderer/lib/local-mode/use-question-wait'
import { type AnswerMessage, isModelText } from '@renderer/meeting/ai/ask/conversation'
import { openLocalModeSettings } from '@renderer/meeting/ai/local-ai-gate'
import type { Seconds } from '@shared/time/durations'
import { Check, Laptop, NotebookPen, Trash2 } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { linkTimestamps, withNotesTimestamps } from './timestamps'
import { askBarWords } from './words'

export interface AnswerActions {
  onTimestampClick?(time: Seconds): void
  onInsertToNotes?(markdown: string): void
}

interface AnswerProps extends AnswerActions {
  message: AnswerMessage
  /** Given only while the question can be asked again. */
  onRetry?(): void
  onDelete(): void
}

export function Answer({ message, onRetry, onDelete, onTimestampClick, onInsertToNotes }: AnswerProps) {
  const { t } = useT(askBarWords)
  const { text, outcome, source, isOnCpu } = message
  const drawText = useMemo(
    () => onTimestampClick && ((piece: string) => linkTimestamps(piece, onTimestampClick)),
    [onTimestampClick],
  )
  const isOwnText = outcome === 'notice' || message.question?.isEdit

  const working = outcome === 'running' && (
    <p className="flex min-h-7 items-center gap-2 text-pretty text-tx2 text-ui">
      <LogoBars state="talking" className="shrink-0 text-aitx" />
      <WorkingText {...message} />
    </p>
  )
  if (working && !text.trim()) return working
  return (
    <div className="flex flex-col gap-1.5" aria-busy={outcome === 'running'}>
      {text && isOwnText && <p className="text-pretty text-tx2 text-ui">{text}</p>}
      {text && !isOwnText && <MarkdownText text={text} drawText={drawText} className="text-read" />}
      {isOnCpu && working}
      {outcome === 'failed' && <Alert variant="destructive">{message.error}</Alert>}
      {outcome !== 'running' && (
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-note text-tx3">
          {(outcome === 'failed' || outcome === 'notice') && (
            <WaysOut needsModel={message.needsModel} onRetry={onRetry} />
          )}
          {outcome === 'stopped' && t('meetingAskStopped')}
          {source === 'device' && (
            <span className="flex items-center gap-1.5">
              <Laptop className="size-3.5" />
              {t('meetingAskOnThisComputer')}
            </span>
          )}
          <span className="ms-auto flex items-center">
            {isModelText(message) && onInsertToNotes && (
              <AddToNotes onClick={() => onInsertToNotes(withNotesTimestamps(text))} />
            )}
            {isModelText(message) && <CopyButton content={text} />}
            <IconButton size="sm" label={t('meetingAskDeleteAnswer')} onClick={onDelete}>
              <Trash2 className="size-3.5" />
            </IconButton>
          </span>
        </div>
      )}
    </div>
  )
}

/** What is done for an answer, or what its question waits for. */
export function WorkingText({ source, isOnCpu }: Pick<AnswerMessage, 'source' | 'isOnCpu'>): ReactNode {
  const { t } = useT(askBarWords)
  const text = t(isOnCpu ? 'localAiOnCpu' : 'meetingAskThinking')
  return source === 'device' ? <WaitingText otherwise={text} /> : text
}

function WaitingText({ otherwise }: { otherwise: string }): ReactNode {
  return useQuestionWait() ?? otherwise
}

/** The notes may be out of sight, so the button itself tells that they have it. */
function AddToNotes({ onClick }: { onClick(): void }) {
  const { t } = useT(askBarWords)
  const [isAdded, markAdded] = useRecentPress()
  function add() {
    onClick()
    markAdded()
  }
  return (
    <Button size="sm" variant="ghost" onClick={add}>
      {isAdded ? <Check className="size-3.5 text-ok" /> : <NotebookPen className="size-3.5" />}
      {t(isAdded ? 'meetingAskAddedToNotes' : 'meetingAskAddToNotes')}
    </Button>
  )
}

export function WaysOut({ needsModel, onRetry }: { needsModel?: boolean; onRetry?(): void }) {
  const { t } = useT(askBarWords)
  const common = useT(commonWords)
  return (
    <>
      {needsModel && (
        <Button size="sm" onClick={openLocalModeSettings}>
          {t('meetingAskOpenLocalMode')}
        </Button>
      )}
      {onRetry && (
        <Button size="sm" onClick={onRetry}>
          {common.t('tryAgain')}
        </Button>
      )}
    </>
  )
}
