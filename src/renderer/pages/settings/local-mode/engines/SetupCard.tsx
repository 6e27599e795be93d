import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import type { GpuProbeResult, GpuSetupAction, GpuSetupProgress, SetupResult } from '@shared/models/gpu'
import { useState } from 'react'
import { SettingsCard } from '../../SettingsCard'
import { engineWords } from './words'

/** One button that installs all that this computer can use, and one that says why the graphics card is not used. */
export function SetupCard() {
  const { t } = useT(engineWords)
  const [progress, setProgress] = useState<GpuSetupProgress | null>(null)
  const [result, setResult] = useState<SetupResult | null>(null)
  const { diagnosis, runGpuProbe, isProbing } = useGpuDiagnosis()
  const { gpu } = desktop.offline

  const [runSetupAction, isBusy] = useBusyAction(async (action: GpuSetupAction) => {
    setProgress(null)
    setResult(null)
    gpu.onInstallProgress((event) => event.actionKind === action.kind && setProgress(event))
    try {
      const answer = await gpu.executeAction(action)
      setResult(answer)
      if (answer.ok) await runGpuProbe()
    } catch (error) {
      const message = isUnserved(error) ? t('localTabBridgeMissing') : errorMessage(error)
      setResult({ ok: false, code: 'ipc_throw', message: message || t('localTabSetupUnexpected') })
    } finally {
      gpu.offInstallProgress()
    }
  })

  return (
    <SettingsCard title={t('localTabSetupTitle')} note={t('localTabSetupNote')}>
      <div className="flex flex-wrap gap-2">
        <Button loading={isBusy} onClick={() => runSetupAction({ kind: 'auto-setup' })}>
          {t('localTabSetup')}
        </Button>
        {isBusy && (
          <Button
            variant="ghost"
            onClick={() => gpu.cancelAction().catch(logFailure('[OfflineTab] set-up not cancelled:'))}
          >
            {t('localTabSetupStop')}
          </Button>
        )}
        <Button variant="ghost" loading={isProbing} disabled={isBusy} onClick={runGpuProbe}>
          {t('localTabDiagnose')}
        </Button>
      </div>
      {isBusy && (
        <div role="status" className="flex flex-col gap-2 text-tx2">
          {progress?.message ?? t('localTabSetupRunning')}
          <ProgressBar label={t('localTabSetupRunning')} value={progress?.percent ?? null} />
        </div>
      )}
      {result && (
        <div role="status" data-setup-result={result.code}>
          <p className={cn('wrap-anywhere', result.ok ? 'text-ok' : 'text-bad')}>
            {result.message || t('localTabNoMessage')}
          </p>
          <SetupDetail detail={result.detail} />
        </div>
      )}
      {diagnosis && <Diagnosis {...diagnosis} />}
    </SettingsCard>
  )
}

type DiagnosisResult = { error: string } | { result: GpuProbeResult }

/** It never loads a model. */
function useGpuDiagnosis() {
  const { t } = useT(engineWords)
  const [diagnosis, setDiagnosis] = useState<DiagnosisResult | null>(null)
  const [runGpuProbe, isProbing] = useBusyAction(async () => {
    setDiagnosis(null)
    try {
      const reply = await desktop.offline.transcribe.llmGpuProbe()
      setDiagnosis(reply.ok ? { result: reply.result } : { error: reply.error || t('localTabProbeFailed') })
    } catch (error) {
      setDiagnosis({ error: isUnserved(error) ? t('localTabProbeMissing') : errorMessage(error) })
    }
  })
  return { diagnosis, runGpuProbe, isProbing }
}

function Diagnosis(diagnosis: DiagnosisResult) {
  const { t } = useT(engineWords)
  if ('error' in diagnosis) return <p className="wrap-anywhere text-bad">{diagnosis.error}</p>
  const { backend, deviceCount, vulkanRuntime, cudaRuntime, nvidiaPresent, vendorHint } = diagnosis.result
  return (
    <div role="status">
      <p className="text-pretty">{vendorHint || t('localTabProbeFine')}</p>
      <code className="wrap-anywhere select-text font-mono text-small text-tx3">
        backend={backend} devices={deviceCount} vulkan={vulkanRuntime} cuda={cudaRuntime} nvidia={`${nvidiaPresent}`}
      </code>
    </div>
  )
}

function SetupDetail({ detail }: Pick<SetupResult, 'detail'>) {
  const text = formatSetupDetail(detail)
  return text && <pre className="wrap-anywhere mt-1 select-text whitespace-pre-wrap text-small text-tx3">{text}</pre>
}

/** A line for each entry that says something. */
export function formatSetupDetail(detail: unknown): string {
  if (typeof detail !== 'object' || detail === null) return String(detail ?? '').trim()
  return Object.entries(detail)
    .filter(([, value]) => value !== null && value !== undefined && !(Array.isArray(value) && value.length === 0))
    .map(([key, value]) => `${key}: ${Array.isArray(value) ? value.map(toText).join(', ') : toText(value)}`)
    .join('\n')
}

function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
