import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useEngineStore } from '@renderer/lib/local-mode/engine'
import { installedMemoryGB } from '@renderer/lib/local-mode/hardware'
import { installSet, SMART_PICKS_ENGINE_ID } from '@renderer/lib/local-mode/install-set'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import type { HardwareProfile } from '@shared/models/hardware'
import { Download, RotateCw } from 'lucide-react'
import { CurrentDownload } from './CurrentDownload'
import { type LocalModelCatalog, listedOptions } from './catalog'
import { FirstFileButton } from './FirstFileButton'
import type { LocalModelOption } from './option'
import { modelWords } from './words'

interface SmartPicksCardProps {
  catalog: LocalModelCatalog
  hardware: HardwareProfile
}

/** Leads the Models page: one button that fetches all that suits this computer, and how far that is. */
export function SmartPicksCard({ catalog, hardware }: SmartPicksCardProps) {
  const { t } = useT(modelWords)
  const common = useT(commonWords)
  const { engine, overall } = useOfflineReadiness()
  const isInstallingEngine = useEngineStore(({ installing }) => installing !== null)
  const pending = listedOptions(catalog).filter(({ pick, status }) => pick && status !== 'ready')
  const failed = pending.find(({ status }) => status === 'failed')
  const isComplete = engine && catalog.picksReady
  const isUnderWay =
    isInstallingEngine ||
    (pending.length > 0 && pending.every(({ status }) => status === 'queued' || status === 'downloading'))
  const memory = installedMemoryGB(hardware.ramTotalGB)
  const installPicks = () =>
    installSet(engine ? catalog.pendingPicks : [SMART_PICKS_ENGINE_ID, ...catalog.pendingPicks])

  return (
    <Card tier={2} data-local-picks={isComplete ? 'ready' : 'pending'} className="flex flex-col gap-4 px-6">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <div className="min-w-0 flex-1 basis-64 text-pretty">
          <h2 className="font-strong text-head">{t('localPicksTitle')}</h2>
          <p className="text-small text-tx3 tabular-nums">
            {t('localPicksHardware', { card: hardware.gpu?.name ?? t('localPicksNoCard'), memory })}
          </p>
          {isComplete && <p className="mt-2 text-tx2">{t('localPicksReady')}</p>}
          {failed && !isUnderWay && (
            <p className="wrap-anywhere mt-2 text-bad">
              {t('localPicksFailed')} {failed.error}
            </p>
          )}
          {!isComplete && !isUnderWay && !failed && (
            <Offer pending={pending} withLlm={catalog.llm.some(({ pick }) => pick)} />
          )}
        </div>
        {overall === 'ready' && (isComplete || isUnderWay) ? (
          <FirstFileButton />
        ) : (
          <Button variant="main" loading={isUnderWay} onClick={installPicks}>
            {failed ? <RotateCw /> : <Download />}
            {failed ? common.t('tryAgain') : t('localPicksUse')}
          </Button>
        )}
      </div>
      <CurrentDownload catalog={catalog} />
    </Card>
  )
}

function Offer({ pending, withLlm }: { pending: LocalModelOption[]; withLlm: boolean }) {
  const { t } = useT(modelWords)
  const bytes = pending.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
  return (
    <p className="mt-2 text-tx2">
      {t('localPicksOffer', { withLlm: `${withLlm}` })}{' '}
      {bytes > 0 && <span className="inline-block">{t('localPicksSize', { size: formatModelSize(bytes) })}</span>}
    </p>
  )
}
