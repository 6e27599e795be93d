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
import { useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { updateDesktopSetting } from '../save-setting'
import { SyncVideoCard } from './SyncVideoCard'
import { recordingSettingsWords } from './words'

const AUTO = 'auto'

export function RecordingSection() {
  return (
    <SettingsCards
      cards={{
        startEngine: <StartEngineCard />,
        microphone: <MicrophoneCard />,
        language: <SpokenLanguageCard />,
        syncVideo: <SyncVideoCard />,
      }}
    />
  )
}

function StartEngineCard() {
  const { t } = useT(recordingSettingsWords)
  const { engine, localOffered, pick } = useStartEngine()
  const decision = useLiveEngineDecision(useDesktopSetting('default_language') ?? AUTO)
  const [isSetupOpen, setSetupOpen] = useState(false)
  if (!localOffered) return null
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
    />
  )
}
