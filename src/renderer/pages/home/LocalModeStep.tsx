import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { Download, Laptop } from 'lucide-react'
import { Link } from 'react-router'
import { homeWords } from './words'

const STEPS = {
  setup: { title: 'homeSetupTitle', body: 'homeSetupBody', action: 'homeSetupAction', icon: Laptop },
  downloading: { title: 'homeGettingTitle', body: 'homeGettingBody', action: 'homeGettingAction', icon: Download },
} as const

/** Shows until this computer can transcribe by itself. */
export function LocalModeStep() {
  const { t } = useT(homeWords)
  const readiness = useOfflineReadiness()
  const { showLocalMode } = useShowLocalMode()
  const hero = localModeHero(readiness)
  if (!showLocalMode || !readiness.loaded || hero.kind === 'ready') return null

  const { title, body, action, icon: Icon } = STEPS[hero.kind]
  return (
    <Card className="col-span-full flex flex-wrap items-center gap-x-6 gap-y-3">
      <div className="min-w-0 flex-1 basis-64">
        <h2 className="font-strong text-head">{t(title)}</h2>
        <p className="text-pretty text-tx2">{t(body)}</p>
        {hero.kind === 'downloading' && (
          <ProgressBar label={t(title)} value={hero.percent} className="mt-3 max-w-110" />
        )}
      </div>
      <Button asChild>
        <Link to="/settings?section=models" draggable={false}>
          <Icon />
          {t(action)}
        </Link>
      </Button>
    </Card>
  )
}
