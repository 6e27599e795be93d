import { launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { MEETING_PLATFORM_NAMES, noticedPlatforms } from '@shared/recordings/meeting-screen-source'
import type { SettingKey } from '@shared/settings'
import type { NumberText } from '@shared/settings/values'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { recordingSettingsWords } from './words'

/** Settings of this computer that are on until the person says otherwise. */
type SwitchKey = Extract<
  SettingKey,
  | `detect_${string}`
  | 'aec_enabled'
  | 'meeting_auto_end'
  | 'screen_recording_audio_normalize'
  | 'screen_recording_auto_balance'
  | 'screenshot_text_enabled'
>

function OnUnlessOff({ setting, label, description }: { setting: SwitchKey; label: string; description?: string }) {
  return (
    <DesktopToggle
      id={setting}
      label={label}
      description={description}
      checked={useDesktopSetting(setting) !== 'false'}
      onChange={(isOn) => updateDesktopSetting(setting, `${isOn}`)}
    />
  )
}

export function MeetingDetectionCard() {
  const { t } = useT(recordingSettingsWords)
  return (
    <SettingsCard title={t('settingsDetection')} note={t('settingsDetectionNote')}>
      <SettingsRows>
        {noticedPlatforms(launchValues.platform).map((platform) => (
          <OnUnlessOff key={platform} setting={`detect_${platform}`} label={MEETING_PLATFORM_NAMES[platform]} />
        ))}
      </SettingsRows>
    </SettingsCard>
  )
}

const IDLE_LIMITS: NumberText[] = ['5', '10', '15', '30', '60', '0']
const DEFAULT_IDLE_LIMIT: NumberText = '15'

const ECHO_TIPS = ['settingsAecTipHeadphones', 'settingsAecTipWindows', 'settingsAecTipVendor'] as const

/** What a meeting does by itself. */
export function RecordingSettingsCard() {
  const { t } = useT(recordingSettingsWords)
  const stored = useDesktopSetting('recording_idle_limit_min')
  const limit = Number(stored) >= 0 ? (`${Number(stored)}` as NumberText) : DEFAULT_IDLE_LIMIT
  const limits = IDLE_LIMITS.includes(limit) ? IDLE_LIMITS : [limit, ...IDLE_LIMITS]
  return (
    <SettingsCard title={t('settingsDuringMeeting')}>
      <SettingsRows>
        <DesktopSelect
          id="idle-limit"
          label={t('settingsIdleLimit')}
          description={t('settingsIdleLimitNote')}
          value={limit}
          options={limits.map((minutes) => ({
            value: minutes,
            label: t('settingsIdleLimitName', { minutes: Number(minutes) }),
          }))}
          onChange={(minutes) => updateDesktopSetting('recording_idle_limit_min', minutes)}
        />
        <OnUnlessOff setting="meeting_auto_end" label={t('settingsAutoEnd')} description={t('settingsAutoEndNote')} />
        <div className="flex flex-col gap-2">
          <OnUnlessOff setting="aec_enabled" label={t('settingsAec')} description={t('settingsAecNote')} />
          <ul className="flex list-disc flex-col gap-1 ps-4 text-pretty text-small text-tx2 marker:text-tx3">
            {ECHO_TIPS.map((tip) => (
              <li key={tip}>{t(tip)}</li>
            ))}
          </ul>
        </div>
      </SettingsRows>
    </SettingsCard>
  )
}

/** From a louder microphone to louder computer sound, in the steps that can be heard. */
const BALANCES: NumberText[] = ['-10', '-5', '0', '5', '10']

export function ScreenRecordingCard() {
  const { t } = useT(recordingSettingsWords)
  const isLevelled = useDesktopSetting('screen_recording_audio_normalize') !== 'false'
  const stored = Number(useDesktopSetting('screen_recording_system_mic_balance') ?? 0)
  const balance = BALANCES.reduce((nearest, each) =>
    Math.abs(Number(each) - stored) < Math.abs(Number(nearest) - stored) ? each : nearest,
  )
  return (
    <SettingsCard title={t('settingsScreenRecording')} note={t('settingsScreenRecordingNote')}>
      <SettingsRows>
        <OnUnlessOff
          setting="screen_recording_audio_normalize"
          label={t('settingsScreenLevel')}
          description={t('settingsScreenLevelNote')}
        />
        {isLevelled && (
          <OnUnlessOff
            setting="screen_recording_auto_balance"
            label={t('settingsScreenBalanceAuto')}
            description={t('settingsScreenBalanceAutoNote')}
          />
        )}
        <DesktopSelect
          id="screen-balance"
          label={t('settingsScreenBalance')}
          value={balance}
          options={BALANCES.map((value) => ({ value, label: t('settingsScreenBalanceName', { value }) }))}
          onChange={(value) => updateDesktopSetting('screen_recording_system_mic_balance', value)}
        />
        {/* Elsewhere no system reads pictures. */}
        {launchValues.platform !== 'linux' && (
          <OnUnlessOff
            setting="screenshot_text_enabled"
            label={t('settingsScreenshotText')}
            description={t('settingsScreenshotTextNote')}
          />
        )}
      </SettingsRows>
    </SettingsCard>
  )
}
