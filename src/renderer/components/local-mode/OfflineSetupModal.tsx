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
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { isUnserved } from '@renderer/lib/desktop'
import { commonWords, getT, useT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { hardwareQuery } from '@renderer/lib/local-mode/hardware'
import { manifestQuery } from '@renderer/lib/local-mode/manifest'
import { downloadModel, percentOf, statusOf, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { refreshOfflineReadiness, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { recommendSpeechModel } from '@renderer/lib/local-mode/speech-model'
import { notify } from '@renderer/lib/notify'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { queryClient } from '@renderer/lib/query-client'
import { useMutation } from '@tanstack/react-query'
import { CircleCheck, CircleDashed } from 'lucide-react'
import { useEffect, useEffectEvent, useRef } from 'react'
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

/** The two things that the set-up fetches, each with how far it is. */
function SetupSteps() {
  return (
    <ol className="flex flex-col gap-4 rounded-row bg-fill p-4">
      <EngineStep />
      <ModelStep />
    </ol>
  )
}

function EngineStep() {
  const { t } = useT(localModeViewWords)
  const { engine } = useOfflineReadiness()
  const installing = useEngineStore((state) => state.installing)
  const name = t('localSetupEngine')
  if (!installing) return <Step name={name} note={t('localSetupEngineNote')} isDone={engine} />
  if (installing.phase === 'extracting') return <Step name={name} note={t('localSetupExtracting')} percent={null} />
  if (installing.phase === 'verifying') return <Step name={name} note={t('localSetupVerifying')} percent={null} />
  return <DownloadStep name={name} percent={installing.totalBytes > 0 ? Math.round(installing.percent) : null} />
}

function ModelStep() {
  const { t } = useT(localModeViewWords)
  const { model, status } = useSetupModel()
  const models = useModelStatesStore()
  const step = { name: t('localSetupModel'), size: model ? formatModelSize(model.size_bytes) : undefined }
  if (status === 'queued') return <Step {...step} note={t('localSetupWaiting')} percent={null} />
  if (model && status === 'downloading') return <DownloadStep {...step} percent={percentOf(model.id, models)} />
  return <Step {...step} note={t('localSetupModelNote')} isDone={status === 'ready'} />
}

function DownloadStep({ percent, ...step }: Pick<StepProps, 'name' | 'size'> & { percent: number | null }) {
  const { t } = useT(localModeViewWords)
  if (percent === null) return <Step {...step} note={t('localSetupDownloading')} percent={null} />
  if (percent === 100) return <Step {...step} note={t('localSetupVerifying')} percent={null} />
  return <Step {...step} note={t('localSetupDownloadingPercent', { percent })} percent={percent} />
}

interface StepProps {
  name: string
  note: string
  size?: string
  isDone?: boolean
  /** Shows a bar; null for one without a figure. */
  percent?: number | null
}

function Step({ name, note, size, isDone = false, percent }: StepProps) {
  const { t } = useT(localModeViewWords)
  return (
    <li className="flex gap-3">
      {isDone ? (
        <CircleCheck className="mt-px size-4.5 text-ok" />
      ) : (
        <CircleDashed className="mt-px size-4.5 text-tx3" />
      )}
      <div className="min-w-0 flex-1 tabular-nums">
        <p className="flex justify-between gap-3 font-label">
          {name}
          <span className="font-text text-small text-tx2">{size}</span>
        </p>
        <p className="text-small text-tx2">{isDone ? t('localSetupStepDone') : note}</p>
        {percent !== undefined && <ProgressBar tone="accent" label={name} value={percent} className="mt-2" />}
      </div>
    </li>
  )
}

/** Installs the engine and the recommended speech model, where they are missing. Rejects with a sentence to show. */
async function setUpLocalMode(): Promise<void> {
  const { t } = getT(localModeViewWords)
  const [manifest, hardware] = await Promise.all([
    queryClient.fetchQuery(manifestQuery).catch((cause) => {
      throw new Error(t(isUnserved(cause) ? 'localSetupNoBridge' : 'localSetupNoList'), { cause })
    }),
    queryClient.fetchQuery(hardwareQuery).catch(() => null),
    refreshOfflineReadiness(),
  ])
  const model = recommendSpeechModel(manifest.models, hardware)
  if (!model) throw new Error(t('localSetupNoModel'))

  if (!useEngineStore.getState().installed) await installEngine()
  if (statusOf(model.id, useModelStatesStore.getState()) === 'ready') return

  const download = await downloadModel(model.id)
  await refreshOfflineReadiness()
  if (download.outcome === 'cancelled') throw new Error(t('localSetupDownloadCancelled'))
  if (download.outcome === 'error') throw new Error(`${t('localSetupDownloadFailed')} ${download.error}`)
}
