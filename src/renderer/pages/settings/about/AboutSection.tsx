import { Card } from '@renderer/components/ui/Card'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { launchValues } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { HelpLinks } from '../HelpLinks'
import { settingsWords } from '../words'
import { ModelCreditsCard } from './ModelCreditsCard'
import { UpdateLine } from './UpdateLine'
import { VersionFactsCard } from './VersionFactsCard'

export function AboutSection() {
  const { t } = useT(settingsWords)
  const common = useT(commonWords)
  return (
    <>
      <Card tier={2} className="flex flex-col gap-5 px-6">
        <div className="flex items-center gap-4">
          <LogoBars size="lg" />
          <div>
            <h2 className="font-strong text-lead">{common.t('productName')}</h2>
            <p className="text-tx2 tabular-nums">{t('version', { version: launchValues.appVersion })}</p>
          </div>
        </div>
        <UpdateLine />
      </Card>
      <VersionFactsCard />
      <ModelCreditsCard />
      <HelpLinks />
    </>
  )
}
