/*
 * Reports what the graphics hardware can do for the language model and lets the user choose,
 * repair and measure. One probe of the computer, raced against a timeout, feeds the list of cards,
 * the helpful actions, the backend rows and the trials. Two further queries tell how the last
 * model load went. These three share the first part of their key, so the refresh button
 * invalidates them together. Backend choices, repairs and trials go through one setup store, which
 * disables the select and the trial buttons while something runs, and the outcomes are shown next
 * to where they were started.
 */
import type { LlmEffectiveBackendResult, LlmGpuProbeReply } from '@bridge/namespaces/offline/transcribe'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { relativeWhen } from '@renderer/lib/dates'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { explainError, inOwnLanguage } from '@renderer/lib/errors'
import { getT, useT } from '@renderer/lib/i18n'
import { formatMegabytes } from '@renderer/lib/progress/sizes'
import { queryClient } from '@renderer/lib/query-client'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useNow } from '@renderer/lib/use-now'
import type { BackendCapability, GpuActionItem, GpuAdapter, GpuCapabilityReport } from '@shared/models/gpu'
import { GPU_ACTIONS, GPU_REASONS } from '@shared/models/gpu-texts'
import type { LlmBackend } from '@shared/models/language-model'
import { joinSentences } from '@shared/text/sentences'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { RotateCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { DesktopSelect, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { type LocalModePage, useLocalModePage } from '../pages'
import { useCudaOption } from './cuda-option'
import { graphicsWords } from './graphics-words'
import { SetupOutcome } from './SetupOutcome'
import { GRAPHICS_KEY, runSetupAction, useSetupStore } from './setup-action'
import { engineWords } from './words'

/**
 * Multiplied by SECOND for the timer and used as it is in the error text, so both stay in step.
 */
const PROBE_TIMEOUT_SECONDS = 10
/**
 * These are the rows of the report, in display order. They include 'metal', which cannot be picked
 * below, and lack 'auto', which is a choice and not a backend.
 */
const BACKENDS: LlmBackend[] = ['cuda', 'vulkan', 'metal', 'cpu']
const LLM_CHOICES = ['auto', 'cuda', 'vulkan', 'cpu'] as const

/** What the graphics card of this computer does for the language model. */
export function GraphicsCard() {
  const { t } = useT(graphicsWords)
  // With gcTime 0 the report is dropped once the card is gone, so opening the page again probes
  // again instead of showing an old result.
  const probe = useQuery({ queryKey: [GRAPHICS_KEY, 'report'], queryFn: probeGpu, retry: false, gcTime: 0 })
  const report = probe.data

  return (
    <SettingsCard
      title={t('gpuTitle')}
      note={report && t(report.recommendationId)}
      control={
        <IconButton
          label={t('gpuRefresh')}
          disabled={probe.isFetching}
          onClick={() => queryClient.invalidateQueries({ queryKey: [GRAPHICS_KEY] })}
        >
          <RotateCw className={cn(probe.isFetching && 'animate-spin')} />
        </IconButton>
      }
    >
      {probe.error && (
        <p role="alert" className="wrap-anywhere text-bad">
          {probe.error.message}
        </p>
      )}
      <SettingsRows>
        {/* Stays while a driver hangs, which is when the processor is wanted. */}
        <BackendChoice />
        <Fact label={t('gpuLastLoad')}>
          <LastLoad hasCard={report !== undefined && report.gpus.length > 0} />
        </Fact>
        {probe.isPending && <Fact label={t('gpuDetected')}>{t('gpuLooking')}</Fact>}
        {report && (
          <Fact label={t('gpuDetected')}>
            <DetectedGpuList gpus={report.gpus} />
          </Fact>
        )}
        {report && report.actionItems.length > 0 && (
          <Fact label={t('gpuWhatHelps')}>
            <ul className="flex flex-col items-start gap-1">
              {report.actionItems.map((item) => (
                <li key={item.label}>
                  <HelpfulAction {...item} />
                </li>
              ))}
            </ul>
            <SetupOutcome kinds={['open-driver-url', 'install-vulkan-runtime']} />
          </Fact>
        )}
        {report && BACKENDS.map((backend) => <BackendRow key={backend} backend={backend} report={report} />)}
        {report && <Trials hasNvidia={report.gpus.some(({ vendor }) => vendor === 'nvidia')} />}
      </SettingsRows>
    </SettingsCard>
  )
}

function DetectedGpuList({ gpus }: { gpus: GpuAdapter[] }) {
  const { t } = useT(graphicsWords)
  // An empty list is a valid answer from a finished probe, unlike a missing report, for which this
  // component is not rendered at all.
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
function gpuReasonText(reason: string): string {
  // Called as a plain function during render and not as a component, hence getT in place of the
  // hook.
  const { t } = getT(graphicsWords)
  const keys = Object.keys(GPU_REASONS) as (keyof typeof GPU_REASONS)[]
  // Looks the text up backwards: GPU_REASONS maps a key to a sentence, and the sentence has to
  // match exactly. Rewording it on one side only would send the reason to the patterns below or
  // show it untranslated.
  const key = keys.find((each) => GPU_REASONS[each] === reason)
  if (key) return t(key)
  const toolkitPath = /^CUDA Toolkit found at (.+)$/.exec(reason)?.[1]
  if (toolkitPath) return t('gpuReasonCudaToolkitAt', { path: toolkitPath })
  // For "Vulkan runtime loaded at /usr/lib/x.so with 2 device(s) available." this yields the path
  // "/usr/lib/x.so" and the count "2", which becomes a number for the translation. Without a match
  // the empty array leaves path undefined, and the reason is shown as it came.
  const [, path, count] = /^Vulkan runtime loaded at (.+) with (\d+) device\(s\) available\.$/.exec(reason) ?? []
  return path ? t('gpuReasonVulkanLoaded', { path, count: Number(count) }) : reason
}

/** A way that can't start on this computer is not stored. */
function BackendChoice() {
  const { t } = useT(engineWords)
  // The select shows the stored setting and not the last click, so a pick whose setup action fails
  // to store it does not stay on display.
  const stored = useDesktopSetting('qwen3_gpu_backend')
  const { running } = useSetupStore()
  const cuda = useCudaOption('llm')
  return (
    <div className="flex flex-col gap-2">
      <DesktopSelect
        id="llm-backend"
        label={t('localTabRunsOn')}
        description={
          <>
            <span className="block">{t('localTabLlmBackendNote')}</span>
            {cuda.note && <span className="text-tx3">{cuda.note}</span>}
          </>
        }
        disabled={running !== null}
        value={LLM_CHOICES.find((backend) => backend === stored) ?? 'auto'}
        options={LLM_CHOICES.map((value) =>
          value === 'cuda' ? { value, ...cuda } : { value, label: t('localTabBackendName', { backend: value }) },
        )}
        onChange={(backend) => runSetupAction({ kind: 'install-backend', backend })}
      />
      <SetupOutcome kinds={['install-backend']} />
    </div>
  )
}

/**
 * Actions that are carried out by opening another page of local mode. Those not listed need a link
 * or a run, or they are shown as plain text.
 */
const ACTION_PAGES: Partial<Record<GpuActionItem['action'], LocalModePage>> = {
  'use-smaller-model': 'models',
  'use-cloud': 'overview',
}

function HelpfulAction({ action, label, link, run }: GpuActionItem) {
  const [, open] = useLocalModePage()
  const text = actionText(label)
  const place = ACTION_PAGES[action]
  // A link wins over a run, and a run wins over a page. Only an item with none of the three is
  // text without a control.
  if (link) return <Link href={link}>{text}</Link>
  if (!run && !place) return text
  return (
    <Button variant="link" className="text-small" onClick={() => (run ? runSetupAction(run) : place && open(place))}>
      {text}
    </Button>
  )
}

function BackendRow({ backend, report }: { backend: LlmBackend; report: GpuCapabilityReport }) {
  const { t } = useT(graphicsWords)
  const capability = report.backends[backend]
  const { recommendedBackend } = report
  // A missing backend matters little when a graphics backend is recommended already. With 'cuda'
  // recommended and 'vulkan' unavailable, the Vulkan row reads as not needed; with 'cpu'
  // recommended the same row reads as unavailable.
  const isNotNeeded = !capability.available && recommendedBackend !== 'cpu'
  // Used for the rows that are not recommended; the recommended one is labelled as in use below,
  // whatever its state here.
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
  // Offered only for something that can be installed, is not there yet and has an address. The
  // caller adds a further condition: the processor has to be the recommended backend. The size is
  // left out of the text when it is unknown or 0.
  if (available || !installable || !downloadUrl) return null
  return (
    <Link href={downloadUrl}>
      {estimatedDownloadMb ? t('gpuGetSize', { size: formatMegabytes(estimatedDownloadMb) }) : t('gpuGet')}
    </Link>
  )
}

function LastLoad({ hasCard }: { hasCard: boolean }) {
  const { t, locale } = useT(graphicsWords)
  // Ticks so that the relative time of the last load keeps up while the page stays open.
  const now = useNow(MINUTE)
  // There are two ways to have no snapshot. A rejected call sets isError and gets a fixed text,
  // while an answer with ok false goes to LastLoadText, which can still fall back on a stored
  // setting.
  const { data: answer, isError } = useQuery({
    queryKey: [GRAPHICS_KEY, 'last-load'],
    queryFn: () => desktop.offline.transcribe.llmEffectiveBackend(),
    retry: false,
    gcTime: 0,
  })
  // Extra detail only: if this call rejects, diagnosis stays undefined and its lines are left out
  // without a message.
  const { data: diagnosis } = useQuery({
    queryKey: [GRAPHICS_KEY, 'diagnosis'],
    queryFn: () => desktop.offline.transcribe.llmGpuProbe(),
    retry: false,
    gcTime: 0,
  })
  return (
    <>
      <p>{isError ? t('gpuNoSnapshot') : answer && <LastLoadText answer={answer} hasCard={hasCard} />}</p>
      {answer?.ok && (
        <p className="text-small text-tx3">
          {t('gpuLoaded', { when: relativeWhen(answer.snapshot.capturedAt, locale, now) })}
        </p>
      )}
      {diagnosis?.ok && <p>{inOwnLanguage(diagnosis.result.vendorHint)}</p>}
      {diagnosis && (
        <code className="wrap-anywhere select-text font-mono text-small text-tx3">{describe(diagnosis)}</code>
      )}
    </>
  )
}

function LastLoadText({ answer, hasCard }: { answer: LlmEffectiveBackendResult; hasCard: boolean }) {
  const { t } = useT(graphicsWords)
  const stored = useDesktopSetting('qwen3_backend_picked')
  // Read from the setting as it is now, whereas settingBackend further down is what applied at the
  // time of the load.
  const isCardWanted = useDesktopSetting('qwen3_gpu_backend') !== 'cpu'
  // Running on the processor is a warning only if the report lists a card and the user has not
  // chosen 'cpu'. While the report is still loading hasCard is false, so the text is plain at
  // first and may turn into a warning.
  const onProcessor = (reason?: string) => {
    const text = joinSentences(t('gpuRanOnCpu'), reason && inOwnLanguage(reason))
    return hasCard && isCardWanted ? <Warning>{text}</Warning> : text
  }
  // Without a snapshot, the backend that was stored as picked is the next best source. It tells
  // neither devices nor layers, so only its name can be given.
  if (!answer.ok) {
    if (!stored) return t('gpuNotLoaded')
    return isGraphics(stored) ? t('gpuBackendName', { backend: stored }) : onProcessor()
  }
  const { settingBackend, effectiveBackend, deviceNames, gpuLayers, vramMbDetected, mismatchReason } = answer.snapshot
  // With 'auto' any result counts as chosen. A setting of 'cuda' with an effective 'vulkan' does
  // not, and gives the mismatch warning before the checks below are reached.
  const wasChosen = settingBackend === 'auto' || settingBackend === effectiveBackend
  if (!wasChosen)
    return (
      <Warning>
        {t('gpuMismatch', { reason: mismatchReason ? inOwnLanguage(mismatchReason) : effectiveBackend })}
      </Warning>
    )
  if (!isGraphics(effectiveBackend)) return onProcessor(mismatchReason)
  // A graphics backend can be loaded with no layer of the model on the card, so its name alone
  // does not prove that the card did the work.
  if (gpuLayers === 0) return <Warning>{t('gpuRanWithoutLayers')}</Warning>
  const memory = vramMbDetected ? ` (${formatMegabytes(vramMbDetected)})` : ''
  return t('gpuRanOn', { backend: effectiveBackend, devices: deviceNames.join(', ') + memory, layers: gpuLayers })
}

function isGraphics(backend: string): boolean {
  return ['cuda', 'vulkan', 'metal'].includes(backend)
}

/** For whoever reports a problem. */
function describe(diagnosis: LlmGpuProbeReply): string {
  if (!diagnosis.ok) return diagnosis.error
  // The labels stay in English and the values raw, for example "backend=cpu devices=0 vulkan=false
  // cuda=false nvidia=false".
  const { backend, deviceCount, vulkanRuntime, cudaRuntime, nvidiaPresent } = diagnosis.result
  return `backend=${backend} devices=${deviceCount} vulkan=${vulkanRuntime} cuda=${cudaRuntime} nvidia=${nvidiaPresent}`
}

/** They change nothing. */
function Trials({ hasNvidia }: { hasNvidia: boolean }) {
  const { t } = useT(graphicsWords)
  const { running } = useSetupStore()
  // The spinner belongs to the trial that runs, but both buttons are disabled during any setup
  // action, so that two do not run at once.
  const trial = (kind: 'probe-backends' | 'verify-cublas', text: string) => (
    <Button size="sm" loading={running === kind} disabled={running !== null} onClick={() => runSetupAction({ kind })}>
      {text}
    </Button>
  )
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-64">
        <p className="font-label">{t('gpuMeasure')}</p>
        <p className="text-pretty text-small text-tx2">{t('gpuMeasureNote')}</p>
      </div>
      {hasNvidia && trial('verify-cublas', t('gpuCheckCuda'))}
      {trial('probe-backends', t('gpuMeasureStart'))}
      <SetupOutcome kinds={['probe-backends', 'verify-cublas']} />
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
  // The same backward lookup as for the reasons: a label that is not word for word in GPU_ACTIONS
  // is shown untranslated.
  const keys = Object.keys(GPU_ACTIONS) as (keyof typeof GPU_ACTIONS)[]
  const key = keys.find((each) => GPU_ACTIONS[each] === label)
  return key ? t(key) : label
}

/** Rejects with a sentence to show. A driver that hangs does not hold up the page. */
async function probeGpu(): Promise<GpuCapabilityReport> {
  const { t } = getT(graphicsWords)
  let timer: number | undefined
  // Never resolves, so in the race below it can only lose or reject with the timeout text.
  const timeUp = new Promise<never>((_, reject) => {
    const error = new Error(t('gpuProbeTimedOut', { seconds: PROBE_TIMEOUT_SECONDS }))
    timer = window.setTimeout(() => reject(error), PROBE_TIMEOUT_SECONDS * SECOND)
  })
  // Both failures are rethrown with a translated message, because the card prints error.message
  // directly. The original error is kept as the cause.
  const report = desktop.offline.gpu.probe().catch((error: unknown) => {
    if (isUnserved(error)) throw new Error(t('gpuProbeUnavailable'), { cause: error })
    throw new Error(explainError(error) || t('gpuProbeUnknownError'), { cause: error })
  })
  // The timeout only ends the waiting; the probe itself is not cancelled, and an answer that comes
  // later is ignored. Clearing the timer matters when the probe settles first.
  return Promise.race([report, timeUp]).finally(() => clearTimeout(timer))
}
