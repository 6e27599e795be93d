import { Alert, AlertDescription, AlertTitle } from '@renderer/components/ui/Alert'
import { Badge } from '@renderer/components/ui/Badge'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { SyncStatusBadge } from '@renderer/components/ui/SyncStatusBadge'
import { commonWords, useT } from '@renderer/lib/i18n'
import flag from 'flag-icons/flags/1x1/se.svg?no-inline'
import { Info, TriangleAlert, Volume2, WifiOff } from 'lucide-react'
import { kitPageWords } from '../words'
import { Sample } from './Sample'

const VOICES = [
  'text-voice-1',
  'text-voice-2',
  'text-voice-3',
  'text-voice-4',
  'text-voice-5',
  'text-voice-6',
  'text-voice-7',
  'text-voice-8',
]

export function StatusSamples() {
  const { t, number } = useT(kitPageWords)
  const common = useT(commonWords)
  return (
    <>
      <Sample caption="badges">
        <Badge>{t('new')}</Badge>
        <Badge variant="secondary">{number(1058)}</Badge>
        <Badge variant="destructive">{t('failed')}</Badge>
        <Badge variant="outline">{t('beta')}</Badge>
        <Badge variant="success">{t('done')}</Badge>
        <Badge variant="warning">{t('beta')}</Badge>
      </Sample>
      <Sample caption="syncStates">
        {(['local', 'text', 'audio', 'everything'] as const).map((level) => (
          <SyncStatusBadge key={level} level={level} />
        ))}
        {(['syncing', 'pending', 'waiting', 'failed'] as const).map((transient) => (
          <SyncStatusBadge key={transient} level="local" transient={transient} />
        ))}
      </Sample>
      <Sample caption="people">
        {VOICES.map((voice, index) => (
          <PhotoAvatar key={voice} fallback={'ABCDEFGH'[index]} fallbackClassName={voice} />
        ))}
        <PhotoAvatar src={flag} fallback="ML" className="size-9" />
      </Sample>
      <Sample caption="notices" stacked>
        <NotificationBanner intent="info" icon={WifiOff} title={t('offline')} onDismiss={() => {}} />
        <NotificationBanner intent="warning" icon={Volume2} title={t('notHeard')} body={t('notHeardText')} />
        <NotificationBanner
          intent="error"
          title={t('stopped')}
          action={{ label: common.t('tryAgain'), onClick: () => {} }}
        />
      </Sample>
      <Sample caption="alerts" stacked>
        <Alert>
          <Info />
          <AlertDescription>{t('speakersLater')}</AlertDescription>
        </Alert>
        <Alert variant="destructive">
          <TriangleAlert />
          <AlertTitle>{t('notSaved')}</AlertTitle>
          <AlertDescription>{t('nameTaken')}</AlertDescription>
        </Alert>
      </Sample>
    </>
  )
}
