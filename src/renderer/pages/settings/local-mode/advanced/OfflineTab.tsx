/** What only few people change, and what helps when something on this computer does not work. */
import { Button } from '@renderer/components/ui/Button'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { installEngine, useEngineStore } from '@renderer/lib/local-mode/engine'
import { useDesktopSetting } from '@renderer/lib/settings'
import { errorMessage } from '@shared/errors'
import { FolderOpen, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { DesktopSelect, SettingsRow, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { updateDesktopSetting } from '../../save-setting'
import { TranscriptionEngineCard } from '../../models/TranscriptionEngineCard'
import { LlmTestCard } from './LlmTestCard'
import { LocalOnlySyncSection } from './LocalOnlySyncSection'
import { TuningCard } from './TuningCard'
import { advancedWords } from './words'

export function OfflineTab() {
  const { t } = useT(advancedWords)
  return (
    <>
      <SettingsCard title={t('localTabEnginesTitle')}>
        <SettingsRows>
          <SpeechBackendRow />
          <SpeechEngineRow />
          <LlmBackendRow />
        </SettingsRows>
      </SettingsCard>
      <TranscriptionEngineCard />
      <LlmTestCard />
      <TuningCard />
      <LocalOnlySyncSection />
    </>
  )
}

const SPEECH_BACKENDS = ['auto', 'cublas', 'vulkan', 'cpu'] as const
const LLM_BACKENDS = ['auto', 'cuda', 'vulkan', 'cpu'] as const

function SpeechBackendRow() {
  const { t } = useT(advancedWords)
  const stored = useDesktopSetting('whisper_engine_variant')
  const isForced = useDesktopSetting('whisper_force_vulkan') === 'true'
  return (
    <DesktopSelect
      id="speech-backend"
      label={t('localTabSpeechBackend')}
      description={t(isForced ? 'localTabSpeechBackendForced' : 'localTabSpeechBackendNote')}
      value={SPEECH_BACKENDS.find((backend) => backend === stored) ?? 'auto'}
      options={SPEECH_BACKENDS.map((value) => ({ value, label: t('localTabBackendName', { backend: value }) }))}
      onChange={(chosen) => updateDesktopSetting('whisper_engine_variant', chosen)}
    />
  )
}

function SpeechEngineRow() {
  const { t } = useT(advancedWords)
  const { installing } = useEngineStore()
  const [outcome, setOutcome] = useState<{ error?: string } | null>(null)

  async function reinstallEngine() {
    setOutcome(null)
    await installEngine().then(
      () => setOutcome({}),
      (error) => setOutcome({ error: errorMessage(error) }),
    )
  }

  async function openFolder() {
    const reply = await desktop.engine
      .openInstallFolder()
      .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    if (!reply.ok) setOutcome({ error: reply.error })
  }

  return (
    <SettingsRow
      label={t('localTabEngine')}
      description={
        <span role="status">
          {installing ? t('localTabPhase', { phase: installing.phase }) : !outcome && t('localTabEngineNote')}
          {!installing && outcome && !outcome.error && t('localTabReinstalled')}
          {!installing && outcome?.error && <span className="wrap-anywhere text-bad">{outcome.error}</span>}
        </span>
      }
    >
      <div className="flex flex-wrap gap-2">
        <Button variant="ghost" onClick={openFolder}>
          <FolderOpen />
          {t('localTabOpenFolder')}
        </Button>
        <Button loading={installing !== null} onClick={reinstallEngine}>
          <RotateCw />
          {t('localTabReinstall')}
        </Button>
      </div>
    </SettingsRow>
  )
}

function LlmBackendRow() {
  const { t } = useT(advancedWords)
  const stored = useDesktopSetting('qwen3_gpu_backend')
  return (
    <DesktopSelect
      id="llm-backend"
      label={t('localTabLlmBackend')}
      description={
        <>
          <span className="block">{t('localTabLlmBackendNote')}</span>
          <LlmRanOn />
        </>
      }
      value={LLM_BACKENDS.find((backend) => backend === stored) ?? 'auto'}
      options={LLM_BACKENDS.map((value) => ({ value, label: t('localTabBackendName', { backend: value }) }))}
      onChange={(chosen) => updateDesktopSetting('qwen3_gpu_backend', chosen)}
    />
  )
}

function LlmRanOn() {
  const { t } = useT(advancedWords)
  const picked = useDesktopSetting('qwen3_backend_picked')
  const mayUseCard = useDesktopSetting('qwen3_gpu_offload') !== 'false'
  if (!picked) return null
  if (mayUseCard && picked.startsWith('cpu')) return <span className="text-warn">{t('localTabLlmNoGpu')}</span>
  return (
    <span>
      {t('localTabLlmRunningOn')} <code className="font-mono">{picked}</code>.
    </span>
  )
}
