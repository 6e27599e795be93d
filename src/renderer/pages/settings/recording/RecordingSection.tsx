/*
 * Puts together the recording section of the settings and defines its smaller cards: the engine to
 * start with, the microphone, the spoken language and the video sent to the cloud. The section
 * hands its cards over by name, and each card reads and saves its own settings, so nothing is
 * passed between them. Some cards decide for themselves to render nothing, while the vocabulary
 * card is left out here.
 */
import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { StartEngineChoice } from '@renderer/components/local-mode/StartEngineChoice'
import { MeetingMicPicker } from '@renderer/components/recording/meeting/MeetingMicPicker'
import { MicRecordTest } from '@renderer/components/recording/meeting/MicRecordTest'
import { useMicChoice } from '@renderer/lib/audio/devices/use-mic-choice'
import { useT } from '@renderer/lib/i18n'
import { useLiveEngineDecision } from '@renderer/lib/local-mode/live-engine'
import { useStartEngine } from '@renderer/lib/local-mode/start-engine'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useTermPacks } from '@renderer/lib/vocabulary/term-packs'
import { normalizeSyncVideoQuality, SYNC_VIDEO_QUALITIES } from '@shared/recordings/sync-video'
import { LIVE_LANGUAGE_COUNT } from '@shared/text/live-languages'
import { joinSentences } from '@shared/text/sentences'
import { useState } from 'react'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { updateDesktopSetting } from '../save-setting'
import { CustomVocabularyCard } from '../vocabulary/CustomVocabularyCard'
import { CalendarSettingsCard } from './CalendarSettingsCard'
import { CaptionsCard } from './CaptionsCard'
import { HardwareAccelerationCard } from './HardwareAccelerationCard'
import { KeptBackupsCard, RetentionCard } from './KeptBackupsCard'
import { MeetingDetectionCard, RecordingSettingsCard, ScreenRecordingCard } from './MeetingCards'
import { recordingSettingsWords } from './words'

/**
 * Stands in default_language for no fixed language. It is used both as the fallback for an unset
 * value and as the text that is stored.
 */
const AUTO = 'auto'

export function RecordingSection() {
  const { off, failed } = useTermPacks()
  // The vocabulary card is added when the term packs are off or have failed. Otherwise the spread
  // gets false, which adds no key at all, so customVocabulary is absent and not merely empty.
  return (
    <SettingsCards
      cards={{
        startEngine: <StartEngineCard />,
        microphone: <MicrophoneCard />,
        detection: <MeetingDetectionCard />,
        meeting: <RecordingSettingsCard />,
        language: <SpokenLanguageCard />,
        captions: <CaptionsCard />,
        ...((off || failed) && { customVocabulary: <CustomVocabularyCard /> }),
        syncVideo: <SyncVideoCard />,
        screenRecording: <ScreenRecordingCard />,
        hardwareAcceleration: <HardwareAccelerationCard />,
        calendar: <CalendarSettingsCard />,
        retention: <RetentionCard />,
        keptBackups: <KeptBackupsCard />,
      }}
    />
  )
}

function StartEngineCard() {
  const { t } = useT(recordingSettingsWords)
  const { engine, localOffered, pick } = useStartEngine()
  // Uses the same stored language as the language card, with the same fallback, so the decision
  // shown with the engines follows a change made there.
  const decision = useLiveEngineDecision(useDesktopSetting('default_language') ?? AUTO)
  const [isSetupOpen, setSetupOpen] = useState(false)
  // The hooks above run even when the card is not shown, because React needs the same hooks in the
  // same order on each render.
  if (!localOffered) return null
  // Asking for the setup just opens the dialog and does not pick an engine. The dialog reports its
  // own closing through the same state.
  return (
    <SettingsCard title={t('settingsStartEngine')} note={t('settingsStartEngineNote')}>
      <StartEngineChoice
        size="compact"
        value={engine}
        decision={decision}
        onChange={pick}
        onSetUp={() => setSetupOpen(true)}
      />
      <OfflineSetupModal open={isSetupOpen} onOpenChange={setSetupOpen} />
    </SettingsCard>
  )
}

function MicrophoneCard() {
  const { t } = useT(recordingSettingsWords)
  // The recording test gets the device from the stored choice, while the picker is given none and
  // sees to its own.
  const { deviceId } = useMicChoice()
  return (
    <SettingsCard title={t('settingsMicrophone')} note={t('settingsMicrophoneNote')}>
      <MeetingMicPicker showLevelMeter />
      <MicRecordTest deviceId={deviceId} />
    </SettingsCard>
  )
}

function SpokenLanguageCard() {
  const { t } = useT(recordingSettingsWords)
  const stored = useDesktopSetting('default_language') ?? AUTO
  // The select knows automatic as an empty string, the setting as 'auto', so the value is
  // translated both ways: a stored 'auto' is shown as '', and choosing '' stores 'auto'. A code
  // such as 'de' passes unchanged. The note gets isAuto as the text 'true' or 'false', not as a
  // boolean.
  return (
    <SettingsCard
      title={t('settingsSpokenLanguage')}
      note={t('settingsSpokenLanguageNote', { isAuto: `${stored === AUTO}` })}
      control={
        <LanguageSelect
          aria-label={t('settingsSpokenLanguage')}
          value={stored === AUTO ? '' : stored}
          onChange={(code) => void updateDesktopSetting('default_language', code || AUTO)}
          className="w-auto min-w-52 max-w-full"
        />
      }
    >
      <p data-testid="recording-language-note" className="text-pretty text-small text-tx2">
        {joinSentences(t('recordingLanguageNote'), t('settingsDefaultLanguageNote', { count: LIVE_LANGUAGE_COUNT }))}
      </p>
    </SettingsCard>
  )
}

/**
 * Each pair holds the key of the option's name first and that of its description second; the card
 * reads them by position, so the order matters. A new quality needs a pair here before it can be
 * offered.
 */
const VIDEO_TEXTS = {
  recommended: ['settingsSyncVideoRecommended', 'settingsSyncVideoRecommendedDesc'],
  smaller: ['settingsSyncVideoSmaller', 'settingsSyncVideoSmallerDesc'],
  smallest: ['settingsSyncVideoSmallest', 'settingsSyncVideoSmallestDesc'],
} as const

/** What the cloud gets of the screen video of a meeting that was kept here. */
function SyncVideoCard() {
  const { t } = useT(recordingSettingsWords)
  // The stored value is normalized before it is used as an index into VIDEO_TEXTS. An unset or
  // unknown value used directly would find no pair, and reading its description would throw.
  const quality = normalizeSyncVideoQuality(useDesktopSetting('sync_video_quality'))
  // The description follows the selected quality, while the options show names alone. Compressing
  // beforehand counts as on unless 'false' is stored.
  return (
    <SettingsCard title={t('settingsSyncVideo')} note={t('settingsSyncVideoNote')}>
      <SettingsRows>
        <DesktopSelect
          id="sync-video-quality"
          label={t('settingsSyncVideoQuality')}
          description={t(VIDEO_TEXTS[quality][1])}
          value={quality}
          options={SYNC_VIDEO_QUALITIES.map((value) => ({ value, label: t(VIDEO_TEXTS[value][0]) }))}
          onChange={(value) => void updateDesktopSetting('sync_video_quality', value)}
        />
        <DesktopToggle
          id="sync-video-precompress"
          label={t('settingsSyncVideoPrecompress')}
          description={t('settingsSyncVideoPrecompressDesc')}
          checked={useDesktopSetting('sync_video_precompress') !== 'false'}
          onChange={(isOn) => void updateDesktopSetting('sync_video_precompress', `${isOn}`)}
        />
      </SettingsRows>
    </SettingsCard>
  )
}
