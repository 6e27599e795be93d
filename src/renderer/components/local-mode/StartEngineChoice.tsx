import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useT } from '@renderer/lib/i18n'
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
  /** This computer was picked, and has something to install first. */
  onSetUp(): void
  size?: 'large' | 'compact'
}

/** The engine cards, each saying whether it could start now. */
export function StartEngineChoice({ value, decision, onChange, onSetUp, size }: StartEngineChoiceProps) {
  const { t } = useT(engineWords)
  const { isReachable } = useNetworkState()
  const localStatus = useLocalCardStatus(decision)

  function pick(engine: StartEngine) {
    onChange(engine)
    if (engine === 'local' && decision?.engine === 'not-ready' && decision.reason !== 'redownload') onSetUp()
  }

  return (
    <EngineCards
      value={value}
      onChange={pick}
      legend={t('startEngineLegend')}
      size={size}
      localOffered
      cloud={{
        description: t('startEngineCloudNote'),
        status: isReachable
          ? { tone: 'ok', text: t('startEngineReady') }
          : { tone: 'warn', text: t('startEngineNoConnection') },
      }}
      local={{ description: t('startEngineLocalNote'), status: localStatus }}
    />
  )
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
