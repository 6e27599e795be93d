import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { useEngineStore } from '@renderer/lib/local-mode/engine'
import { percentOf, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { CircleCheck, CircleDashed } from 'lucide-react'
import { useSetupModel } from './use-setup-model'
import { localModeViewWords } from './words'

/** The two things that the set-up fetches, each with how far it is. */
export function SetupSteps() {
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
