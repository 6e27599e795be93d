/*
 * Shows a dialog while the cloud service fetches one link, and hands the result to the opener. The
 * import starts when an attempt mounts, and its progress events pick the current step and fill the
 * bar. Success calls `onImported`, while a failure replaces the steps with a message and a retry
 * button. A retry changes the attempt's key, so React mounts a new one with fresh state.
 * Unmounting aborts the request, so closing takes effect once the opener stops rendering the
 * dialog.
 */
import { Alert, AlertDescription } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import type { ImportedLink, LinkImportProgress } from '@shared/cloud/link-import'
import { ArrowRight, Check } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { importWords } from '../words'
import { describeLinkError } from './link-failure'
import { importLinkInCloud } from './url-import'

interface UrlImportModalProps {
  name: string
  url: string
  onImported(link: ImportedLink): void
  onClose(): void
}

const STEPS = ['urlImportFind', 'urlImportDownload', 'urlImportSave'] as const
/**
 * A stage that is not listed here counts as step 2, the saving one, through the `?? 2` below.
 */
const STEP_OF_STAGE: Record<string, number> = { validating: 0, downloading: 1 }

/** The cloud fetches the link for as long as this is open. */
export function UrlImportModal({ name, url, onImported, onClose }: UrlImportModalProps) {
  const { t } = useT(importWords)
  const [attempt, setAttempt] = useState(1)
  return (
    <Dialog open onOpenChange={onClose}>
      {/* A stray click must not end a long download. */}
      <DialogContent hideClose onInteractOutside={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{t('urlImportTitle')}</DialogTitle>
          <DialogDescription>{name}</DialogDescription>
        </DialogHeader>
        <ImportAttempt key={attempt} url={url} onImported={onImported} onRetry={() => setAttempt(attempt + 1)} />
      </DialogContent>
    </Dialog>
  )
}

interface ImportAttemptProps extends Pick<UrlImportModalProps, 'url' | 'onImported'> {
  onRetry(): void
}

function ImportAttempt({ url, onImported, onRetry }: ImportAttemptProps) {
  const { t } = useT(importWords)
  // Each event replaces the whole value, so a percentage does not outlive an event that lacks one.
  const [{ stage, percentage }, setProgress] = useState<LinkImportProgress>({ stage: 'validating' })
  const [failure, setFailure] = useState<string>()
  const step = STEP_OF_STAGE[stage] ?? 2
  // Calls the latest `onImported` without making it a dependency of the effect. As a dependency, a
  // new function from a rerender of the opener would abort the import and start it again.
  const finish = useEffectEvent(onImported)

  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    // Both handlers go to one `then`, so an error thrown by `finish` is not shown as a failed
    // import. After an abort the rejection is ignored, as this attempt is no longer wanted.
    importLinkInCloud(url, { signal, onProgress: setProgress }).then(finish, (error: unknown) => {
      if (!signal.aborted) setFailure(describeLinkError(error).error)
    })
    return () => controller.abort()
  }, [url])

  return (
    <>
      {failure ? (
        <Alert variant="destructive">
          <AlertDescription>{failure}</AlertDescription>
        </Alert>
      ) : (
        <>
          <Steps current={step} />
          <ProgressBar value={step === 1 ? percentage : undefined} label={t(STEPS[step] ?? 'urlImportSave')} />
        </>
      )}
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="ghost">{t('importCancel')}</Button>
        </DialogClose>
        {failure && (
          <Button variant="main" onClick={onRetry}>
            {t('importRetry')}
          </Button>
        )}
      </DialogFooter>
    </>
  )
}

/**
 * With `current` at 1, the first step shows a check, the second a highlighted 2 and the third a
 * muted 3.
 */
function Steps({ current }: { current: number }) {
  const { t } = useT(importWords)
  return (
    <ol className="flex items-center justify-between gap-2 text-small">
      {STEPS.map((key, step) => (
        <li
          key={key}
          aria-current={step === current ? 'step' : undefined}
          className={cn('flex items-center gap-2', step > current && 'text-tx3')}
        >
          {step > 0 && <ArrowRight className="me-1 size-3.5 shrink-0 text-tx3 rtl:-scale-x-100" />}
          <span
            className={cn(
              'grid size-6 shrink-0 place-items-center rounded-round bg-fill tabular-nums',
              step === current && 'animate-breathe bg-acc text-onacc',
            )}
          >
            {step < current ? <Check className="size-3.5 text-ok" /> : step + 1}
          </span>
          {t(key)}
        </li>
      ))}
    </ol>
  )
}
