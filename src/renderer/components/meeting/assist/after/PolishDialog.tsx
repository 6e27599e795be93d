import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Spinner } from '@renderer/components/ui/Spinner'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { notesForModel, polishNotes } from '@renderer/meeting/ai/helpers'
import { readRunOptions } from '@renderer/meeting/ai/meeting-context'
import type { PolishRequest } from '@shared/live-ai/polish'
import { useQuery } from '@tanstack/react-query'
import { useId } from 'react'
import { HelperProblemText } from '../HelperProblemText'
import { assistWords } from '../words'

interface PolishDialogProps {
  request: PolishRequest
  onReplace(markdown: string): void
  onClose(): void
}

interface Rewrite {
  markdown?: string
  problem?: HelperProblem
}

/** The dialog is open while the model writes, so the notes can't change under the rewrite. Closing stops the model. */
export function PolishDialog({ request, onReplace, onClose }: PolishDialogProps) {
  const { t } = useT(assistWords)
  const { t: common } = useT(commonWords)
  const rewrite = useQuery({
    queryKey: ['meeting-ai', 'polish', useId()],
    queryFn: ({ signal }) => write(request, signal),
    staleTime: Infinity,
    gcTime: 0,
  })
  const { markdown, problem } = (!rewrite.isFetching && rewrite.data) || {}

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('meetingPolishTitle')}</DialogTitle>
          <DialogDescription>{t('meetingPolishIntro')}</DialogDescription>
        </DialogHeader>
        <div aria-live="polite" className="min-h-12 overflow-y-auto rounded-row bg-aibg px-4 py-3.5">
          {markdown && <MarkdownText text={notesForModel(markdown)} />}
          {problem && <HelperProblemText problem={problem} />}
          {rewrite.isFetching && (
            <p className="flex items-center gap-2 text-tx2">
              <Spinner />
              {t('meetingPolishWorking')}
            </p>
          )}
        </div>
        <DialogFooter>
          <DialogClose asChild>
            <Button>{common('cancel')}</Button>
          </DialogClose>
          {problem ? (
            <Button variant="main" onClick={() => void rewrite.refetch()}>
              {common('tryAgain')}
            </Button>
          ) : (
            <DialogClose asChild>
              <Button variant="main" disabled={!markdown} onClick={() => markdown && onReplace(markdown)}>
                {t('meetingPolishReplace')}
              </Button>
            </DialogClose>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

async function write(request: PolishRequest, signal: AbortSignal): Promise<Rewrite> {
  let problem: HelperProblem = 'failed'
  const markdown = await polishNotes(request, {
    ...readRunOptions(),
    signal,
    onFailure(failure) {
      problem = failure.problem
    },
  })
  return markdown ? { markdown } : { problem }
}
