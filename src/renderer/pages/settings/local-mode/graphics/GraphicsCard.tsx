import type { LlmEffectiveBackendResult } from '@bridge/namespaces/offline/transcribe'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT, useT } from '@renderer/lib/i18n'
import { formatMegabytes } from '@renderer/lib/progress/sizes'
import type { BackendCapability, GpuAdapter, GpuCapabilityReport, SetupResult } from '@shared/models/gpu'
import { GPU_ACTIONS, GPU_REASONS } from '@shared/models/gpu-texts'
import type { LlmBackend } from '@shared/models/language-model'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { RotateCw } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { graphicsWords } from './words'

const PROBE_TIMEOUT_SECONDS = 10
const BACKENDS: LlmBackend[] = ['cuda', 'vulkan', 'metal', 'cpu']

/** What the graphics card of this computer does for the language model. */
export function GraphicsCard() {
  const { t } = useT(graphicsWords)
  const probe = useQuery({ queryKey: ['gpu-capabilities'], queryFn: probeGpu, retry: false, gcTime: 0 })
  const lastLoad = useQuery({
    queryKey: ['llm-effective-backend'],
    queryFn: () => desktop.offline.transcribe.llmEffectiveBackend(),
    retry: false,
    gcTime: 0,
  })
  const report = probe.data
  function refresh() {
    void probe.refetch()
    void lastLoad.refetch()
  }

  return (
    <SettingsCard
      title={t('gpuTitle')}
      note={report && t(report.recommendationId)}
      control={
        <IconButton label={t('gpuRefresh')} disabled={probe.isFetching} onClick={refresh}>
          <RotateCw className={cn(probe.isFetching && 'animate-spin')} />
        </IconButton>
      }
    >
      {probe.isPending && <Skeleton aria-label={t('gpuLooking')} className="h-48" />}
      {probe.error && (
        <p role="alert" className="wrap-anywhere text-bad">
          {probe.error.message}
        </p>
      )}
      {report && (
        <SettingsRows>
          <Fact label={t('gpuDetected')}>
            <DetectedGpuList gpus={report.gpus} />
          </Fact>
          <Fact label={t('gpuLastLoad')}>
            <LastLoad answer={lastLoad.data} hasFailed={lastLoad.isError} />
          </Fact>
          {report.actionItems.length > 0 && (
            <Fact label={t('gpuWhatHelps')}>
              <ul>
                {report.actionItems.map(({ label, link }) => (
                  <li key={label}>{link ? <Link href={link}>{actionText(label)}</Link> : actionText(label)}</li>
                ))}
              </ul>
            </Fact>
          )}
          {BACKENDS.map((backend) => (
            <BackendRow key={backend} backend={backend} report={report} />
          ))}
          <Measurement />
        </SettingsRows>
      )}
    </SettingsCard>
  )
}

export function DetectedGpuList({ gpus }: { gpus: GpuAdapter[] }) {
  const { t } = useT(graphicsWords)
  if (gpus.length === 0) return t('gpuNoneDetected')
  return (
    <ul>
      {gpus.map(({ name, vramMb, driverVersion }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two cards of one kind have the same name
        <li key={index} className="wrap-anywhere">
          {[name, vramMb && formatMegabytes(vramMb), driverVersion && t('gpuDriver', { driver: driverVersion })]
            .filter(Boolean)
            .join(' · ')}
        </li>
      ))}
    </ul>
  )
}

/** The reason in the language of the page, where it is one of ours. */
export function gpuReasonText(reason: string): string {
  const { t } = getT(graphicsWords)
  const keys = Object.keys(GPU_REASONS) as (keyof typeof GPU_REASONS)[]
  const key = keys.find((each) => GPU_REASONS[each] === reason)
  if (key) return t(key)
  const toolkitPath = /^CUDA Toolkit found at (.+)$/.exec(reason)?.[1]
  if (toolkitPath) return t('gpuReasonCudaToolkitAt', { path: toolkitPath })
  const [, path, count] = /^Vulkan runtime loaded at (.+) with (\d+) device\(s\) available\.$/.exec(reason) ?? []
  return path ? t('gpuReasonVulkanLoaded', { path, count: Number(count) }) : reason
}

function BackendRow({ backend, report }: { backend: LlmBackend; report: GpuCapabilityReport }) {
  const { t } = useT(graphicsWords)
  const capability = report.backends[backend]
  const { recommendedBackend } = report
  const isNotNeeded = !capability.available && recommendedBackend !== 'cpu'
  const state = isNotNeeded ? 'gpuNotNeeded' : capability.available ? 'gpuAvailable' : 'gpuUnavailable'
  return (
    <div data-gpu-backend={backend} className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-64">
        <p className="font-label">{t('gpuBackendName', { backend })}</p>
        <p className="wrap-anywhere text-pretty text-small text-tx2">
          {isNotNeeded && capability.installable
            ? t('gpuFasterAlready', { backend: recommendedBackend })
            : gpuReasonText(capability.reason)}
        </p>
        {recommendedBackend === 'cpu' && <DownloadLink capability={capability} />}
      </div>
      <span className={cn('text-small', capability.available ? 'text-ok' : 'text-tx3')}>
        {t(backend === recommendedBackend ? 'gpuInUse' : state)}
      </span>
    </div>
  )
}

function DownloadLink({ capability }: { capability: BackendCapability }) {
  const { t } = useT(graphicsWords)
  const { available, installable, downloadUrl, estimatedDownloadMb } = capability
  if (available || !installable || !downloadUrl) return null
  return (
    <Link href={downloadUrl}>
      {estimatedDownloadMb ? t('gpuGetSize', { size: formatMegabytes(estimatedDownloadMb) }) : t('gpuGet')}
    </Link>
  )
}

function LastLoad({ answer, hasFailed }: { answer?: LlmEffectiveBackendResult; hasFailed: boolean }) {
  const { t } = useT(graphicsWords)
  if (hasFailed) return t('gpuNoSnapshot')
  if (!answer) return null
  if (!answer.ok) return t('gpuNotLoaded')
  const { settingBackend, effectiveBackend, deviceNames, gpuLayers, mismatchReason } = answer.snapshot
  const isProcessor = !['cuda', 'vulkan', 'metal'].includes(effectiveBackend)
  const wasChosen = settingBackend === 'auto' || settingBackend === effectiveBackend
  if (!wasChosen) return <Warning>{t('gpuMismatch', { reason: mismatchReason ?? effectiveBackend })}</Warning>
  if (isProcessor) return t('gpuRanOnCpu')
  if (gpuLayers === 0) return <Warning>{t('gpuRanWithoutLayers')}</Warning>
  return t('gpuRanOn', { backend: effectiveBackend, devices: deviceNames.join(', '), layers: gpuLayers })
}

/** One run at a time: two would load two models onto the card. */
function Measurement() {
  const { t } = useT(graphicsWords)
  const [result, setResult] = useState<Pick<SetupResult, 'ok' | 'message'> | null>(null)
  const [measure, isBusy] = useBusyAction(async () => {
    setResult(null)
    const answer = await desktop.offline.gpu.executeAction({ kind: 'probe-backends' }).catch((error: unknown) => ({
      ok: false,
      message: isUnserved(error) ? t('gpuProbeUnavailable') : explainError(error),
    }))
    setResult(answer)
  })
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-64">
        <p className="font-label">{t('gpuMeasure')}</p>
        <p className="text-pretty text-small text-tx2">{t('gpuMeasureNote')}</p>
        <p aria-live="polite" className={cn('wrap-anywhere text-small', result?.ok ? 'text-ok' : 'text-warn')}>
          {result?.message}
        </p>
      </div>
      <Button size="sm" loading={isBusy} onClick={measure}>
        {t(isBusy ? 'gpuMeasuring' : 'gpuMeasureStart')}
      </Button>
    </div>
  )
}

function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex flex-wrap gap-x-6">
      <p className="basis-40 font-label">{label}</p>
      <div className="min-w-0 flex-1 basis-64 text-pretty text-tx2">{children}</div>
    </div>
  )
}

function Warning({ children }: { children: ReactNode }) {
  return <span className="text-warn">{children}</span>
}

function Link({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noreferrer"
      className="rounded-mark text-acctx text-small underline-offset-3 hover:underline"
    >
      {children}
    </a>
  )
}

function actionText(label: string): string {
  const { t } = getT(graphicsWords)
  const keys = Object.keys(GPU_ACTIONS) as (keyof typeof GPU_ACTIONS)[]
  const key = keys.find((each) => GPU_ACTIONS[each] === label)
  return key ? t(key) : label
}

/** Rejects with a sentence to show. A driver that hangs does not hold up the page. */
async function probeGpu(): Promise<GpuCapabilityReport> {
  const { t } = getT(graphicsWords)
  let timer: number | undefined
  const timeUp = new Promise<never>((_, reject) => {
    const error = new Error(t('gpuProbeTimedOut', { seconds: PROBE_TIMEOUT_SECONDS }))
    timer = window.setTimeout(() => reject(error), PROBE_TIMEOUT_SECONDS * SECOND)
  })
  const report = desktop.offline.gpu.probe().catch((error: unknown) => {
    if (isUnserved(error)) throw new Error(t('gpuProbeUnavailable'), { cause: error })
    throw new Error(explainError(error) || t('gpuProbeUnknownError'), { cause: error })
  })
  return Promise.race([report, timeUp]).finally(() => clearTimeout(timer))
}
