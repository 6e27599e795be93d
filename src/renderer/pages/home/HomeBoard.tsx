import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { AuroraLights } from '@renderer/components/ui/AuroraLights'
import { Card } from '@renderer/components/ui/Card'
import { useMyName } from '@renderer/lib/account/use-my-name'
import { useT } from '@renderer/lib/i18n'
import { finishedCountLine } from '@renderer/lib/library/finished-count'
import { isProvisional, useTranscripts } from '@renderer/lib/library/queries'
import { Lead } from './Lead'
import { LocalModeStep } from './LocalModeStep'
import { OnItsWay } from './OnItsWay'
import { Voices } from './Voices'
import { Ways } from './Ways'
import { homeWords } from './words'

/** Keeps the line's room while there is nothing to say in it yet. */
const NO_BREAK_SPACE = '\u00a0'

export default function HomeBoard() {
  const { t } = useT(homeWords)
  const firstName = useMyName()?.split(/\s+/)[0]
  const list = useTranscripts()
  const recordings = isProvisional(list) ? undefined : list.data

  return (
    <>
      <AuroraLights />
      <PageTemplate
        title={firstName ? t('homeWelcome', { name: firstName }) : t('homeWelcomeNameless')}
        subtitle={
          recordings?.length === 0 ? t('homeNothingRecorded') : finishedCountLine(recordings ?? []) || NO_BREAK_SPACE
        }
      >
        <div className="grid grid-cols-1 @2xl/page:grid-cols-[minmax(0,1.3fr)_minmax(0,1fr)] gap-4 @4xl/page:gap-5">
          <Card
            tier={3}
            className="flex min-h-72 flex-col items-start rounded-window p-6 @4xl/page:min-h-81 @4xl/page:p-7.5"
          >
            <Voices />
            <Lead />
          </Card>
          <Ways />
          <LocalModeStep />
          <OnItsWay />
        </div>
      </PageTemplate>
    </>
  )
}
