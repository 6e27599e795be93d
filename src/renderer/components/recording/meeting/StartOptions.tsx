import { CollectionsField } from '@renderer/components/collections/CollectionsField'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useStartCollections } from '@renderer/lib/collections/start-collections'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { Option, RecordingOptions } from '../RecordingOptions'
import { LiveLanguageSelect } from './LiveLanguageSelect'
import { MeetingMicPicker } from './MeetingMicPicker'
import { MeetingScreenOption } from './MeetingScreenOption'
import { startScreenWords } from './start-words'

export function StartOptions({ isForCloud }: { isForCloud: boolean }) {
  const { t } = useT(startScreenWords)
  const { source, pickSource } = useMeetingStartStore()
  const collections = useStartCollections(({ picked }) => picked)
  return (
    <RecordingOptions title={t('startOptions')}>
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
      <Option label={t('startCollectionsLabel')}>
        <CollectionsField value={collections} onChange={(picked) => useStartCollections.setState({ picked })} />
      </Option>
    </RecordingOptions>
  )
}
