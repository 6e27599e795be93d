/** Whether CUDA can be chosen, and what stands beside it. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import type { MessageKey } from '@renderer/lib/i18n/define'
import type { CudaSelectability, CudaVerdict } from '@shared/models/gpu'
import { useQuery } from '@tanstack/react-query'
import { graphicsWords } from './graphics-words'
import { GRAPHICS_KEY } from './setup-action'

/**
 * `note` is present only when there is a reason to show beside the disabled choice.
 */
interface CudaOptionState {
  disabled: boolean
  label: string
  note?: string
}

type WordKey = MessageKey<typeof graphicsWords>

/**
 * Our own words for a verdict, by its code: the short one goes into the label, the reason beside
 * it. The key is a plain string and an entry may be missing, so a code unknown here must be
 * handled by the reader of the table. Two codes may share a short text and differ in the reason,
 * as `llm-needs-download` and `llm-needs-math-libs` do.
 */
const UNAVAILABLE_WORDS: Partial<Record<string, [short: WordKey, reason: WordKey]>> = {
  'llm-macos': ['mainCudaShortMacos', 'mainCudaReasonLlmMacos'],
  'llm-unsupported-os': ['mainCudaShortUnsupportedOs', 'mainCudaReasonLlmUnsupportedOs'],
  'llm-needs-download': ['mainCudaShortNeedsDownload', 'mainCudaReasonLlmNeedsDownload'],
  'llm-not-included': ['mainCudaShortNotIncluded', 'mainCudaReasonLlmNotIncluded'],
  'llm-needs-math-libs': ['mainCudaShortNeedsDownload', 'mainCudaReasonLlmNeedsMathLibs'],
  'llm-needs-runtime': ['mainCudaShortNeedsRuntime', 'mainCudaReasonLlmNeedsRuntime'],
  'whisper-not-offered': ['mainCudaShortNotOffered', 'mainCudaReasonWhisperNotOffered'],
  'whisper-no-nvidia': ['mainCudaShortNeedsNvidia', 'mainCudaReasonWhisperNoNvidia'],
}

const warnOfVerdicts = logFailure('[OfflineTab] CUDA selectability probe failed; leaving the CUDA options enabled:')

export function useCudaOption(engine: keyof CudaSelectability): CudaOptionState {
  // The key begins with `GRAPHICS_KEY`, so invalidating that key alone refreshes the verdicts too.
  // The end of an NVIDIA install relies on this.
  const { data: verdicts } = useQuery({
    queryKey: [GRAPHICS_KEY, 'cuda'],
    // Null: every choice stays open.
    queryFn: async () => (await desktop.offline.gpu.cudaSelectability().catch(warnOfVerdicts)) ?? null,
    // A driver may have been installed meanwhile.
    refetchOnWindowFocus: 'always',
  })
  // `verdicts` is undefined while loading and null after a failed request. Both lead to an enabled
  // choice.
  return resolveCudaOptionState(getT(graphicsWords).t('mainCudaLabel'), verdicts?.[engine])
}

/** Only a clear no disables it: without an answer the engine's own check declines a card that it can't use. */
export function resolveCudaOptionState(baseLabel: string, verdict?: CudaVerdict | null): CudaOptionState {
  if (verdict?.verdict !== 'unavailable') return { disabled: false, label: baseLabel }
  const { t } = getT(graphicsWords)
  // The empty list lets a code without an entry be destructured; both keys are then undefined and
  // the verdict's own words are used.
  const [shortKey, reasonKey] = UNAVAILABLE_WORDS[verdict.code] ?? []
  const short = shortKey ? t(shortKey) : verdict.short
  // An empty reason becomes undefined, so no blank note is shown.
  const note = (reasonKey ? t(reasonKey) : verdict.reason) || undefined
  // For `llm-needs-download` the label reads "CUDA (NVIDIA) - needs NVIDIA acceleration".
  return { disabled: true, label: short ? `${baseLabel} - ${short}` : baseLabel, note }
}

/**
 * A forced Vulkan makes the choice of engine pointless, so the control is locked and says why.
 * Without it no note is returned.
 */
export function resolveComputeEngineOverride(isVulkanForced: boolean) {
  if (!isVulkanForced) return { active: false, controlDisabled: false }
  return { active: true, controlDisabled: true, note: getT(graphicsWords).t('mainComputeOverride') }
}
