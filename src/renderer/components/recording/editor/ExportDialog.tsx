/*
 * Offers a finished recording for saving as a video, saving as screenshots or uploading. The outer
 * component opens and closes the dialog, while the inner one holds the state of the actions. All
 * three go through one hook, which runs the parent's callback, tracks whether it is busy or done,
 * and puts a failure into one error text that they share. A successful upload also starts a timer
 * that closes the dialog, whereas a save leaves it open.
 */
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
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { QuorvelApiError, sentenceIn } from '@renderer/lib/errors'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import { minuteClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { Check, Film, Images, type LucideIcon } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { editorControlWords } from './words'

/**
 * Milliseconds for which the sent label can be read before the dialog closes itself.
 */
const CLOSE_AFTER_MS = 1200

interface ExportDialogProps {
  isOpen: boolean
  sessionId: string
  duration: Seconds
  screenshotCount: number
  /** Both resolve with false when the person closed the file dialog. */
  onSaveLocally(): Promise<boolean>
  onSaveAllScreenshots(): Promise<boolean>
  /** Resolves once the recording is queued, or with false when the person changed their mind. */
  onUpload(): Promise<boolean>
  onClose(): void
  /** The act, when the recording does not leave this computer. */
  sendLabel?: string
  /** Who transcribes it. */
  children?: ReactNode
}

/** Everything that can be done with a finished recording. Saving never sends it. */
export function ExportDialog({ isOpen, onClose, sessionId, ...props }: ExportDialogProps) {
  // The key ties the state to the session: another sessionId mounts a fresh ExportActions, so
  // check marks and error text do not pass from one recording to the next.
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent>
        <ExportActions key={sessionId} onClose={onClose} {...props} />
      </DialogContent>
    </Dialog>
  )
}

function ExportActions({
  duration,
  screenshotCount,
  onSaveLocally,
  onSaveAllScreenshots,
  onUpload,
  onClose,
  sendLabel,
  children,
}: Omit<ExportDialogProps, 'isOpen' | 'sessionId'>) {
  const { t } = useT(editorControlWords)
  const common = useT(commonWords)
  const [error, setError] = useState<string | null>(null)
  // The key is the fallback text for the person; the plain name goes to the console only.
  const video = useExport(onSaveLocally, 'screenExportSaveFailed', 'Save', setError)
  const shots = useExport(onSaveAllScreenshots, 'screenExportScreenshotsFailed', 'Save screenshots', setError)
  const send = useExport(onUpload, 'screenExportQueueFailed', 'Enqueue', setError)

  // Calls the newest onClose without making it a dependency of the effect. A parent that passes a
  // new function at each render, say every 200 ms, would otherwise restart the 1200 ms again and
  // again, and the dialog would stay open.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!send.isDone) return
    const timer = setTimeout(() => close(), CLOSE_AFTER_MS)
    // Cancels the call if the dialog's content is unmounted before the time is up.
    return () => clearTimeout(timer)
  }, [send.isDone])

  // Once sent, the main button has no click handler, so this mount does not send the recording
  // twice. Without screenshots their row is left out.
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('screenExportTitle')}</DialogTitle>
        <DialogDescription>
          {t('screenExportFacts', { duration: minuteClock(duration), count: screenshotCount })}
        </DialogDescription>
      </DialogHeader>
      <ul className="flex flex-col gap-3 pb-2">
        <SaveRow icon={Film} title={t('screenExportVideo')} body={t('screenExportVideoBody')} export={video} />
        {screenshotCount > 0 && (
          <SaveRow
            icon={Images}
            title={t('screenExportShots')}
            body={t('screenExportShotsBody', { count: screenshotCount })}
            export={shots}
          />
        )}
      </ul>
      {children}
      {error && (
        <p role="alert" className="wrap-anywhere text-bad">
          {error}
        </p>
      )}
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="ghost">{common.t('close')}</Button>
        </DialogClose>
        <Button variant="main" loading={send.isBusy} onClick={send.isDone ? undefined : send.run}>
          {send.isDone && <Check />}
          {send.isDone ? t('screenExportSent') : (sendLabel ?? t('screenExportSendButton'))}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * What a button needs to know of its action. isDone means that it succeeded at least once; a later
 * failure or cancel does not take that back.
 */
interface Export {
  run(): void
  isBusy: boolean
  isDone: boolean
}

/** The actions share one line for what went wrong. */
function useExport(
  action: () => Promise<boolean>,
  failed: MessageKey<typeof editorControlWords>,
  name: string,
  setError: (message: string | null) => void,
): Export {
  const { t } = useT(editorControlWords)
  const [isDone, setDone] = useState(false)
  const [run, isBusy] = useBusyAction(async () => {
    // Cleared before the action runs, so that an old message is gone even if this attempt ends
    // with a cancelled file dialog.
    setError(null)
    try {
      // False is a cancel: it sets neither the done mark nor an error.
      if (await action()) setDone(true)
    } catch (error) {
      console.error(`[ExportDialog] ${name} failed:`, error)
      // An API error brings its own wording, and sentenceIn looks for a presentable sentence in
      // others. If neither gives one, the fallback is used.
      const words = error instanceof QuorvelApiError ? error.userFacingMessage : sentenceIn(errorMessage(error))
      setError(words ?? t(failed))
    }
  })
  // The wrapper keeps the click event out of run and drops its promise; a failed action was
  // already handled above.
  return { run: () => void run(), isBusy, isDone }
}

interface SaveRowProps {
  icon: LucideIcon
  title: string
  body: string
  export: Export
}

/**
 * The prop is unpacked at once because export is a reserved word and cannot name a variable.
 */
function SaveRow({ icon: Icon, title, body, export: { run, isBusy, isDone } }: SaveRowProps) {
  const { t } = useT(editorControlWords)
  // The button stays usable after a save, so the files can be saved again. Its aria-label remains
  // "Save: Video" while the visible text turns to "Saved".
  return (
    <li className="flex items-center gap-3.5">
      <span className="grid size-9 shrink-0 place-items-center rounded-control bg-fill text-tx2">
        <Icon />
      </span>
      <div className="min-w-0 flex-1">
        <p className="font-label">{title}</p>
        <p className="text-small text-tx2">{body}</p>
      </div>
      <Button loading={isBusy} onClick={run} aria-label={`${t('screenExportSave')}: ${title}`}>
        {isDone && <Check className="text-ok" />}
        {t(isDone ? 'screenExportSaved' : 'screenExportSave')}
      </Button>
    </li>
  )
}
