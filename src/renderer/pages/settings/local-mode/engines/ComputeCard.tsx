/*
 * Shows a settings card with two selects, one for the backend that speech runs on and one for the
 * language model. The card asks the desktop bridge for both CUDA verdicts in one query and hands
 * each row its own, from which the row builds its CUDA option and note. Each row writes a choice
 * to its own desktop setting. The speech row also carries a button that installs the engine again:
 * progress comes from the shared engine store, while the result stays in the button's own state.
 */
import { Button } from '@renderer/components/ui/Button'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { queryClient } from '@renderer/lib/query-client'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useSubscription } from '@renderer/lib/use-subscription'
import { errorMessage } from '@shared/errors'
import type { CudaVerdict } from '@shared/models/gpu'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DesktopSelect, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { updateDesktopSetting } from '../../save-setting'
import { resolveComputeEngineOverride, resolveCudaOptionState } from '../graphics/cuda-option'
import { engineWords } from './words'

/**
 * CUDA goes by 'cublas' here and by 'cuda' in the list below, because each list holds the values
 * that are stored under its own setting.
 */
const SPEECH_BACKENDS = ['auto', 'cublas', 'vulkan', 'cpu'] as const
const LLM_BACKENDS = ['auto', 'cuda', 'vulkan', 'cpu'] as const
const VERDICTS_KEY = ['cuda-selectability']

/** What the engines compute on: the processor, or the graphics card in one way or another. */
export function ComputeCard() {
  const { t } = useT(engineWords)
  // TanStack Query does not accept undefined as data, so a missing answer becomes null. With null,
  // both rows get an undefined verdict, just as they do while the first read is under way.
  const { data: verdicts } = useQuery({
    queryKey: VERDICTS_KEY,
    // Null: every choice stays open.
    queryFn: async () => (await desktop.offline.gpu.cudaSelectability().catch(warnOfVerdicts)) ?? null,
    // A driver may have been installed meanwhile.
    refetchOnWindowFocus: 'always',
  })
  useSubscription(desktop.offline.gpu.nvidiaAcceleration.onChanged, ({ install }) => {
    // Verdicts are read again only once the install has come to rest; the phases in between would
    // just repeat the probe.
    if (install.phase === 'idle' || install.phase === 'installed') {
      void queryClient.invalidateQueries({ queryKey: VERDICTS_KEY })
    }
  })
  return (
    <SettingsCard title={t('localTabComputeTitle')}>
      <SettingsRows>
        <SpeechBackendRow cuda={verdicts?.whisper} />
        <LlmBackendRow cuda={verdicts?.llm} />
      </SettingsRows>
    </SettingsCard>
  )
}

const warnOfVerdicts = logFailure('[OfflineTab] CUDA selectability probe failed; leaving the CUDA options enabled:')

/** The engine is built for one way, so another one needs another build. */
function SpeechBackendRow({ cuda }: { cuda?: CudaVerdict }) {
  const { t } = useT(engineWords)
  // With no stored value, or one that is not in the list, the select shows 'auto'. Nothing is
  // written back until the user picks.
  const stored = useDesktopSetting('whisper_engine_variant')
  // The setting holds text, so only the exact string 'true' counts as forced.
  const override = resolveComputeEngineOverride(useDesktopSetting('whisper_force_vulkan') === 'true')
  const cudaOption = resolveCudaOptionState(t('localTabBackendName', { backend: 'cuda' }), cuda)
  return (
    <DesktopSelect
      id="speech-backend"
      label={t('localTabSpeechBackend')}
      description={
        <>
          <span className="block">{override.note ?? t('localTabSpeechBackendNote')}</span>
          {cudaOption.note && <span className="block text-tx3">{cudaOption.note}</span>}
          <ReinstallEngine />
        </>
      }
      disabled={override.controlDisabled}
      value={SPEECH_BACKENDS.find((backend) => backend === stored) ?? 'auto'}
      options={SPEECH_BACKENDS.map((value) =>
        value === 'cublas' ? { value, ...cudaOption } : { value, label: t('localTabBackendName', { backend: value }) },
      )}
      onChange={(chosen) => updateDesktopSetting('whisper_engine_variant', chosen)}
    />
  )
}

function ReinstallEngine() {
  const { t } = useT(engineWords)
  const { installing } = useEngineStore()
  // Null before the first attempt and again from each click, an empty object after a success, and
  // an object with error after a failure.
  const [outcome, setOutcome] = useState<{ error?: string } | null>(null)

  async function reinstallEngine() {
    setOutcome(null)
    // Both results are handled inside then, so a failed install ends up as text in the status line
    // and not as a rejected click handler.
    await installEngine().then(
      () => setOutcome({}),
      (error) => setOutcome({ error: errorMessage(error) }),
    )
  }

  return (
    <span className="mt-2 flex flex-wrap items-center gap-x-3 gap-y-1">
      <Button size="sm" loading={installing !== null} onClick={reinstallEngine}>
        {t('localTabReinstall')}
      </Button>
      <span role="status" className="wrap-anywhere">
        {installing && t('localTabPhase', { phase: installing.phase })}
        {!installing && outcome && (outcome.error ?? t('localTabReinstalled'))}
      </span>
    </span>
  )
}

function LlmBackendRow({ cuda }: { cuda?: CudaVerdict }) {
  const { t } = useT(engineWords)
  const stored = useDesktopSetting('qwen3_gpu_backend')
  // The model has a verdict of its own, so CUDA can be open here and closed for speech, or the
  // other way round.
  const cudaOption = resolveCudaOptionState(t('localTabBackendName', { backend: 'cuda' }), cuda)
  return (
    <DesktopSelect
      id="llm-backend"
      label={t('localTabLlmBackend')}
      description={
        <>
          <span className="block">{t('localTabLlmBackendNote')}</span>
          {cudaOption.note && <span className="text-tx3">{cudaOption.note}</span>}
        </>
      }
      value={LLM_BACKENDS.find((backend) => backend === stored) ?? 'auto'}
      options={LLM_BACKENDS.map((value) =>
        value === 'cuda' ? { value, ...cudaOption } : { value, label: t('localTabBackendName', { backend: value }) },
      )}
      onChange={(chosen) => updateDesktopSetting('qwen3_gpu_backend', chosen)}
    />
  )
}
