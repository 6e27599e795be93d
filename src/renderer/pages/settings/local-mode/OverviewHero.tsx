import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useT } from '@renderer/lib/i18n'
import { useHardwareProfile } from '@renderer/lib/local-mode/hardware'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useLocalMinutesPerHour } from '@renderer/lib/local-mode/speed'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { FirstFileButton } from '../models/FirstFileButton'
import { useLocalModePage } from './pages'
import { localTabWords } from './words'

const TEXTS = {
  ready: { title: 'localHeroReady', body: 'localHeroReadyBody' },
  downloading: { title: 'localHeroDownloading', body: 'localHeroDownloadingBody' },
  setup: { title: 'localHeroSetup', body: 'localHeroSetupBody' },
} as const

/** Whether Local Mode is ready, and the next step. It names no model and no hardware. */
export function OverviewHero() {
  const { t } = useT(localTabWords)
  const [, open] = useLocalModePage()
  const readiness = useOfflineReadiness()
  if (!readiness.loaded) return <Skeleton className="h-44 rounded-card" />

  const hero = localModeHero(readiness)
  const { title, body } = TEXTS[hero.kind]
  const percent = hero.kind === 'downloading' ? hero.percent : null
  return (
    <Card tier={2} data-local-mode={hero.kind} className="flex flex-wrap items-start gap-x-5 gap-y-3 p-6">
      <LogoBars
        size="lg"
        state={hero.kind === 'downloading' ? 'talking' : 'still'}
        className={cn(hero.kind === 'setup' && 'text-line2')}
      />
      <div className="min-w-0 flex-1 basis-72">
        <h2 className="font-strong text-lead tabular-nums">
          {percent === null ? t(title) : t('localHeroDownloadingPercent', { percent })}
        </h2>
        <p className="mt-0.5 text-pretty text-tx2">{t(body)}</p>
        <ComputerLine />
        {hero.kind === 'downloading' && (
          <ProgressBar tone="accent" label={t(title)} value={percent} className="mt-4 h-1.5" />
        )}
        <div className="mt-4 flex flex-wrap gap-2">
          {hero.kind === 'ready' && <FirstFileButton />}
          <Button variant={hero.kind === 'setup' ? 'main' : 'soft'} onClick={() => open('models')}>
            {t(hero.kind === 'setup' ? 'localHeroSetUp' : 'localAllModels')}
          </Button>
        </div>
      </div>
    </Card>
  )
}

function ComputerLine() {
  const { t } = useT(localTabWords)
  const { profile } = useHardwareProfile()
  const count = useLocalMinutesPerHour()
  return (
    <p className="mt-1 min-h-lh text-small text-tx3">
      {profile &&
        joinLine(
          t(profile.hasAccelerator ? 'localComputerFast' : 'localComputerSteady'),
          count !== null && t('localComputerPace', { count }),
        )}
    </p>
  )
}
