/*
 * Lays out the choices made before a meeting: source, microphone, screen, language, speakers and
 * collections. The values live in stores rather than in this component, so a start can read them
 * without props being passed up. The number of speakers is offered only for the cloud. The screen
 * option is the most involved, since its picker can be opened from here or by a request in the
 * store.
 */
import { CollectionsField } from '@renderer/components/collections/CollectionsField'
import { SourceSelector } from '@renderer/components/screen-source/SourceSelector'
import { Button } from '@renderer/components/ui/Button'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useStartCollections } from '@renderer/lib/collections/start-collections'
import { useT } from '@renderer/lib/i18n'
import { MOST_SPEAKERS } from '@renderer/lib/live/cloud/turns/max-speakers'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingScreenChipText } from '@renderer/meeting/screen/source-text'
import { useMeetingScreenStore } from '@renderer/meeting/screen/start-store'
import { useAutoMeetingScreenSource } from '@renderer/meeting/screen/use-auto-source'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { AppWindow } from 'lucide-react'
import { useState } from 'react'
import { Option, RecordingOptions } from '../RecordingOptions'
import { SwitchLine } from '../SwitchLine'
import { LiveLanguageSelect } from './LiveLanguageSelect'
import { MeetingMicPicker } from './MeetingMicPicker'
import { startScreenWords } from './start-words'

/**
 * Stands for null in the select, whose values are strings.
 */
const AUTOMATIC = 'automatic'
/**
 * Runs from 2 up to and including MOST_SPEAKERS: with a maximum of 4, the length is 3 and the
 * indexes 0, 1, 2 become 2, 3, 4. A single speaker is not on offer.
 */
const SPEAKER_CHOICES = Array.from({ length: MOST_SPEAKERS - 1 }, (_, index) => index + 2)

/** It follows only what it shows: a start changes the rest of these stores while the microphone opens. */
export function StartOptions({ isForCloud }: { isForCloud: boolean }) {
  const { t } = useT(startScreenWords)
  // Each selector picks one field, so a change to another field of the store doesn't render the
  // options again.
  const source = useMeetingStartStore((start) => start.source)
  const pickSource = useMeetingStartStore((start) => start.pickSource)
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
      {isForCloud && (
        <Option label={t('startSpeakersLabel')}>
          <ExpectedSpeakers />
        </Option>
      )}
      <Option label={t('startCollectionsLabel')}>
        <StartCollections />
      </Option>
    </RecordingOptions>
  )
}

function StartCollections() {
  const { picked } = useStartCollections()
  // The inner name shadows the outer one: it is the new selection, which replaces the stored one.
  return <CollectionsField value={picked} onChange={(picked) => useStartCollections.setState({ picked })} />
}

/** The cloud has to know it before the meeting begins. */
function ExpectedSpeakers() {
  const { t } = useT(startScreenWords)
  const expectedSpeakers = useMeetingStartStore((start) => start.expectedSpeakers)
  const pickExpectedSpeakers = useMeetingStartStore((start) => start.pickExpectedSpeakers)
  return (
    <Select
      value={`${expectedSpeakers ?? AUTOMATIC}`}
      onValueChange={(value) => pickExpectedSpeakers(value === AUTOMATIC ? null : Number(value))}
    >
      <SelectTrigger aria-label={t('startSpeakersLabel')} />
      <SelectContent>
        <SelectItem value={AUTOMATIC}>{t('startSpeakersAutomatic')}</SelectItem>
        {SPEAKER_CHOICES.map((count) => (
          <SelectItem key={count} value={`${count}`}>
            {t('startSpeakersCount', { count })}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

/**
 * Combines the switch for recording the screen with the choice of what to record. The button
 * naming the source appears only while the switch is on, but the picker itself doesn't depend on
 * the switch, so a request from the store can open it either way.
 */
function MeetingScreenOption() {
  const { t } = useT(startScreenWords)
  const { enabled, setEnabled, isPickerRequested, answerPickerRequest } = useMeetingScreenStore()
  const { selectedSource, setSelectedSource } = useScreenRecordingStore()
  // Covers only an opening by the button here; a request from elsewhere is kept in the store as
  // isPickerRequested.
  const [isPicking, setPicking] = useState(false)
  const chipText = useMeetingScreenChipText()
  // Called for its effect alone; it returns nothing that is used here.
  useAutoMeetingScreenSource()

  // Must clear both reasons for being open. With only the local flag reset, a pending request
  // would keep the picker on screen.
  function close() {
    setPicking(false)
    answerPickerRequest()
  }

  function pick(source: ScreenCaptureSource) {
    // The source is stored before the request is answered, so whoever waits for the answer finds
    // the new choice in place.
    setSelectedSource(source)
    close()
  }

  return (
    <div className="flex flex-wrap items-center gap-x-4">
      <SwitchLine label={t('startScreenSwitch')} checked={enabled} onChange={setEnabled} />
      {enabled && (
        <Button size="sm" aria-haspopup="dialog" className="min-w-0 max-w-full shrink" onClick={() => setPicking(true)}>
          <AppWindow className="size-3.5" />
          <bdi className="truncate">{chipText}</bdi>
        </Button>
      )}
      <SourceSelector
        isOpen={isPicking || isPickerRequested}
        selectedSourceId={selectedSource?.id}
        onSelect={pick}
        onClose={close}
      />
    </div>
  )
}
