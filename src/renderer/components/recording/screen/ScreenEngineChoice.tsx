import { EngineCards, type EngineSide } from '@renderer/components/local-mode/EngineCards'
import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { type Translator, useT } from '@renderer/lib/i18n'
import { type OfflineReadiness, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { type StartEngine, useStartEngine } from '@renderer/lib/local-mode/start-engine'
import { useScreenEngineStore } from '@renderer/lib/screen/session/start-options'
import { useState } from 'react'
import { screenTabWords } from './words'

/** Who transcribes the recording when it has ended. */
export function ScreenEngineChoice() {
  const { t } = useT(screenTabWords)
  const { engine, localOffered } = useScreenEngine()
  const pick = useScreenEngineStore((options) => options.pick)
  const readiness = useOfflineReadiness()
  const [isSetupOpen, setSetupOpen] = useState(false)
  if (!localOffered) return null

  function choose(engine: StartEngine) {
    pick(engine)
    if (engine === 'local' && readiness.loaded && readiness.overall !== 'ready') setSetupOpen(true)
  }

  return (
    <>
      <EngineCards
        value={engine}
        onChange={choose}
        legend={t('screenEngineLegend')}
        size="compact"
        localOffered
        cloud={{ description: t('screenEngineCloudNote') }}
        local={{
          description: t('screenEngineLocalNote'),
          status: readiness.loaded ? localFileCardStatus(readiness, t) : undefined,
        }}
      />
      <OfflineSetupModal open={isSetupOpen} onOpenChange={setSetupOpen} />
    </>
  )
}

/** Until the person picks, it is the one that meetings start with. */
export function useScreenEngine(): { engine: StartEngine; localOffered: boolean } {
  const { engine, localOffered } = useStartEngine()
  const picked = useScreenEngineStore((options) => options.engine)
  return { engine: localOffered ? (picked ?? engine) : 'cloud', localOffered }
}

function localFileCardStatus(
  { overall, modelsDownloading }: Pick<OfflineReadiness, 'overall' | 'modelsDownloading'>,
  t: Translator<typeof screenTabWords>['t'],
): EngineSide['status'] {
  if (overall === 'ready') return { tone: 'ok', text: t('v2StartLocalReady') }
  return { tone: 'accent', text: t(modelsDownloading ? 'localNotReadyDownloading' : 'localNotReadyNoEngine') }
}
