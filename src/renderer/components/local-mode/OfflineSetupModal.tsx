import { Alert } from '@renderer/components/ui/Alert'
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
import { commonWords, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useMutation } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef } from 'react'
import { SetupSteps } from './SetupSteps'
import { setUpLocalMode } from './set-up-local-mode'
import { useSetupModel } from './use-setup-model'
import { localModeViewWords } from './words'

const CLOSE_AFTER_MS = 800

interface OfflineSetupModalProps {
  open: boolean
  onOpenChange(open: boolean): void
  /** Also called when the dialog was closed meanwhile, as long as it is mounted. */
  onComplete?(): void
}

/** One button that makes this computer ready to transcribe. Closing it does not stop the downloads. */
export function OfflineSetupModal({ open, onOpenChange, onComplete }: OfflineSetupModalProps) {
  const { t } = useT(localModeViewWords)
  const common = useT(commonWords)
  const isShown = useRef(false)
  const startButton = useRef<HTMLButtonElement>(null)
  const { mutate, reset, status, error } = useMutation({
    mutationFn: setUpLocalMode,
    onError({ message }) {
      if (!isShown.current) notify('error', t('localSetupFailed'), { body: message })
    },
  })
  const start = () => mutate(undefined, { onSuccess: () => onComplete?.() })
  const modelStatus = useSetupModel({ enabled: open }).status
  const wasStartedElsewhere = open && status === 'idle' && (modelStatus === 'downloading' || modelStatus === 'queued')
  const join = useEffectEvent(start)
  const close = useEffectEvent(() => onOpenChange(false))
  const forgetOutcome = useEffectEvent(() => status !== 'pending' && reset())

  useEffect(() => {
    if (!open) return
    forgetOutcome()
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [open])

  useEffect(() => {
    if (wasStartedElsewhere) join()
  }, [wasStartedElsewhere])

  useEffect(() => {
    if (status !== 'success') return
    const timer = setTimeout(close, CLOSE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [status])

  function focusStart(event: Event) {
    if (status === 'pending') return
    event.preventDefault()
    startButton.current?.focus()
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent data-local-setup={status} onOpenAutoFocus={focusStart}>
        <DialogHeader>
          <DialogTitle aria-live="polite">{t(status === 'success' ? 'localSetupDone' : 'localSetupTitle')}</DialogTitle>
          <DialogDescription>{t('localSetupBody')}</DialogDescription>
        </DialogHeader>
        <SetupSteps />
        {error ? (
          <Alert variant="destructive">{error.message}</Alert>
        ) : (
          <p className="text-pretty text-small text-tx3">{t('localSetupMore')}</p>
        )}
        <DialogFooter>
          <DialogClose asChild>
            <Button>
              {status === 'success' ? common.t('done') : t(status === 'pending' ? 'localSetupHide' : 'localSetupLater')}
            </Button>
          </DialogClose>
          {status !== 'success' && (
            <Button ref={startButton} variant="main" loading={status === 'pending'} onClick={start}>
              {error ? common.t('tryAgain') : t('localSetupStart')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
