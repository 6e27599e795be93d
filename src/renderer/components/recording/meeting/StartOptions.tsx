import { Label } from '@renderer/components/ui/Label'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { type ReactNode, useId } from 'react'
import { LiveLanguageSelect } from './LiveLanguageSelect'
import { MeetingMicPicker } from './MeetingMicPicker'
import { MeetingScreenOption } from './MeetingScreenOption'
import { startScreenWords } from './start-words'

export function StartOptions({ isForCloud }: { isForCloud: boolean }) {
  const { t } = useT(startScreenWords)
  const { source, pickSource } = useMeetingStartStore()
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="@container flex flex-col gap-3">
      <h2 id={headingId} className="font-strong">
        {t('startOptions')}
      </h2>
      <Option label={t('startSourceLabel')}>
        <SegmentedControl aria-label={t('startSourceLabel')} value={source} onValueChange={pickSource}>
          <Segment value="both">{t('startSourceBoth')}</Segment>
          <Segment value="microphone">{t('startSourceMicrophone')}</Segment>
        </SegmentedControl>
      </Option>
      <Option label={t('startMicrophoneLabel')}>
        <MeetingMicPicker showLevelMeter />
      </Option>
      <Option label={t('startScreenLabel')}>
        <MeetingScreenOption />
      </Option>
      <Option label={t('startLanguageLabel')}>
        <LiveLanguageSelect isForCloud={isForCloud} />
      </Option>
    </section>
  )
}

/** The control has the same label of its own. */
export function Option({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid gap-x-4 @md:grid-cols-[8rem_minmax(0,28rem)]">
      <Label asChild aria-hidden className="py-2 text-tx2">
        <span>{label}</span>
      </Label>
      <div className="min-w-0">{children}</div>
    </div>
  )
}
