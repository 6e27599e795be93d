import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useT } from '@renderer/lib/i18n'
import { useCloudCanTranscribe } from '@renderer/lib/live/cloud/readiness'
import type { LiveEngineDecision } from '@renderer/lib/local-mode/live-engine'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { EngineCards, type EngineSide } from './EngineCards'
import { engineWords } from './engine-words'

interface StartEngineChoiceProps {
  value: StartEngine
  /** Null while it is not known. */
  decision: LiveEngineDecision | null
  onChange(engine: StartEngine): void
  /** What was picked needs something that this computer has to install first. */
  onSetUp(): void
  size?: 'large' | 'compact'
}

/** The engine cards, each saying whether it could start now. */
export function StartEngineChoice({ value, decision, onChange, onSetUp, size }: StartEngineChoiceProps) {
  const { t } = useT(engineWords)
  const cloud = useCloudCard()
  const localStatus = useLocalCardStatus(decision)
  const needsSetUp = {
    cloud: cloud.needsSetUp,
    local: decision?.engine === 'not-ready' && decision.reason !== 'redownload',
  }

  function pick(engine: StartEngine) {
    onChange(engine)
    if (needsSetUp[engine]) onSetUp()
  }

  return (
    <EngineCards
      value={value}
      onChange={pick}
      legend={t('startEngineLegend')}
      size={size}
      localOffered
      cloud={{ description: t('startEngineCloudNote'), status: cloud.status }}
      local={{ description: t('startEngineLocalNote'), status: localStatus }}
    />
  )
}

function useCloudCard(): { status: EngineSide['status']; needsSetUp: boolean } {
  const { t } = useT(engineWords)
  const { isReachable } = useNetworkState()
  const canTranscribe = useCloudCanTranscribe()
  if (!isReachable) return { status: { tone: 'warn', text: t('startEngineNoConnection') }, needsSetUp: false }
  if (!canTranscribe) return { status: { tone: 'accent', text: t('startEngineSetUp') }, needsSetUp: true }
  return { status: { tone: 'ok', text: t('startEngineReady') }, needsSetUp: false }
}

function useLocalCardStatus(decision: LiveEngineDecision | null): EngineSide['status'] {
  const { t } = useT(engineWords)
  const { modelsDownloading, downloadProgressPercent: percent } = useOfflineReadiness()
  if (!decision) return undefined
  if (decision.engine === 'local') return { tone: 'ok', text: t('startEngineReady') }
  if (modelsDownloading) {
    const text = percent === null ? t('startEngineDownloading') : t('startEngineDownloadingPercent', { percent })
    return { tone: 'accent', text }
  }
  return decision.reason === 'redownload'
    ? { tone: 'warn', text: t('startEngineRedownload') }
    : { tone: 'accent', text: t('startEngineSetUp') }
}
