import { Button } from '@renderer/components/ui/Button'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { Download, Laptop, Upload } from 'lucide-react'
import { Link } from 'react-router'
import { homeWords } from './words'

const MODELS_PAGE = '/settings?section=models'

const STEPS = {
  setup: { title: 'homeSetupTitle', body: 'homeSetupBody', action: 'homeSetupAction', icon: Laptop, href: MODELS_PAGE },
  downloading: {
    title: 'homeGettingTitle',
    body: 'homeGettingBody',
    action: 'homeGettingAction',
    icon: Download,
    href: MODELS_PAGE,
  },
  ready: {
    title: 'homeFileTitle',
    body: 'homeFileBody',
    action: 'homeFileAction',
    icon: Upload,
    href: PLACES.upload.href,
  },
} as const

/** The next step towards a transcript: first Local Mode, then a file. */
export function Lead() {
  const { t } = useT(homeWords)
  const readiness = useOfflineReadiness()
  const requestFocus = useTranscribeHubStore((hub) => hub.requestFocus)
  if (!readiness.loaded) return null

  const hero = localModeHero(readiness)
  const { title, body, action, icon: Icon, href } = STEPS[hero.kind]
  return (
    <>
      <h2 className="mt-auto pt-5 font-strong text-lead @4xl/page:text-[24px]/8">{t(title)}</h2>
      <p className="mt-1 max-w-110 text-pretty text-tx2 @4xl/page:text-read/6">{t(body)}</p>
      {hero.kind === 'downloading' && (
        <ProgressBar tone="accent" label={t(title)} value={hero.percent} className="mt-4 h-1.5 w-full max-w-110" />
      )}
      <Button asChild variant={hero.kind === 'downloading' ? 'soft' : 'main'} size="lg" className="mt-5">
        <Link to={href} draggable={false} onClick={() => hero.kind === 'ready' && requestFocus('active', 'upload')}>
          <Icon />
          {t(action)}
        </Link>
      </Button>
    </>
  )
}
