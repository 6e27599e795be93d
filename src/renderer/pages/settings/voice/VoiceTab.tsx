import { Button } from '@renderer/components/ui/Button'
import { Switch } from '@renderer/components/ui/Switch'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { setLocalVoiceOptIn, useLocalVoiceSettings } from '@renderer/lib/voice/queries'
import { PEOPLE_YOU_PATH } from '@renderer/lib/voice/you-path'
import { Users } from 'lucide-react'
import { Link } from 'react-router'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { voiceSettingsWords, voiceTabWords } from './words'

/** The voices themselves are in People. Here is the way there, and what concerns this computer alone. */
export function VoiceTab() {
  return <SettingsCards cards={{ pointer: <YouPointerCard />, localVoice: <LocalVoiceCard /> }} />
}

function YouPointerCard() {
  const { t } = useT(voiceTabWords)
  return (
    <SettingsCard
      title={t('youPointerTitle')}
      note={t('youPointerBody')}
      control={
        <Button asChild variant="main">
          <Link to={PEOPLE_YOU_PATH}>
            <Users />
            {t('youPointerOpen')}
          </Link>
        </Button>
      }
    />
  )
}

function LocalVoiceCard() {
  const { t } = useT(voiceSettingsWords)
  const data = useLocalVoiceSettings()
  const [change, isSaving] = useBusyAction(async (isOn: boolean) => {
    if (!(await setLocalVoiceOptIn(isOn))) notify('error', t('localVoiceSaveFailed'))
  })
  if (!data) return null

  const title = t('localVoiceTitle')
  return (
    <SettingsCard
      title={title}
      note={t('localVoiceNote')}
      control={
        <Switch
          aria-label={title}
          // Off must always work: it deletes what is kept here.
          disabled={isSaving || (!data.available && !data.optedIn)}
          checked={data.optedIn}
          onCheckedChange={change}
        />
      }
    >
      {!data.available && <p className="text-small text-tx2">{t('localVoiceUnavailable')}</p>}
    </SettingsCard>
  )
}
