/*
 * Holds the cards for noticing meetings, for what happens during a meeting, and for screen
 * recordings. Each row reads one desktop setting, which is stored as text, and writes the new text
 * back through updateDesktopSetting. Two helpers carry the shared rules: one for switches that
 * count as on when nothing is stored, one for limits in minutes. Stored values that are not among
 * the offered ones are either added to the options or shown as the nearest one.
 */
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

/**
 * Compares with 'false' and not with 'true', so a setting that was never stored shows as on. The
 * key also serves as the id of the row.
 */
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
  // The rows depend on the operating system: noticedPlatforms picks the meeting platforms for it,
  // and each one's switch is stored under detect_ and its name.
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

/**
 * The 0 for no limit stands last, after the longest time, and not in numeric order.
 */
const IDLE_LIMITS: NumberText[] = ['5', '10', '15', '30', '60', '0']

const LENGTH_LIMITS: NumberText[] = ['60', '120', '240', '480', '0']

const ECHO_TIPS = ['settingsAecTipHeadphones', 'settingsAecTipWindows', 'settingsAecTipVendor'] as const

/** What a meeting does by itself. */
export function RecordingSettingsCard() {
  const { t } = useT(recordingSettingsWords)
  // Both limits are stored in minutes, but the length is named in hours: 240 is shown as 4, and a
  // stored 90 would be 1.5. With nothing stored, the idle limit is 15 minutes and the length has
  // none.
  return (
    <SettingsCard title={t('settingsDuringMeeting')}>
      <SettingsRows>
        <LimitSelect
          setting="recording_idle_limit_min"
          unset="15"
          limits={IDLE_LIMITS}
          label={t('settingsIdleLimit')}
          description={t('settingsIdleLimitNote')}
          nameOf={(minutes) => t('settingsIdleLimitName', { minutes })}
        />
        <LimitSelect
          setting="recording_max_duration_min"
          unset="0"
          limits={LENGTH_LIMITS}
          label={t('settingsLengthLimit')}
          description={t('settingsLengthLimitNote')}
          nameOf={(minutes) => t('settingsLengthLimitName', { hours: minutes / 60 })}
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

interface LimitSelectProps {
  setting: 'recording_idle_limit_min' | 'recording_max_duration_min'
  /** The limit of somebody who has chosen none. */
  unset: NumberText
  /** In minutes; 0 for none. */
  limits: NumberText[]
  label: string
  description: string
  /**
   * Gets the minutes as a number, also for 0, so the text it returns has to cover having no limit.
   */
  nameOf(minutes: number): string
}

function LimitSelect({ setting, unset, limits, nameOf, ...row }: LimitSelectProps) {
  // The fallback applies when nothing is stored. A stored '0' is a real choice and is kept, which
  // || would not do.
  const stored = Number(useDesktopSetting(setting) ?? unset)
  // Text that is no number gives NaN, and NaN >= 0 is false, so it falls back to unset just as a
  // negative number does. Going through Number also evens out the spelling: '015' becomes '15' and
  // matches its option.
  const limit: NumberText = stored >= 0 ? `${stored}` : unset
  // A stored limit that is not offered is put in front, so that the select can show it: '45' gives
  // 45, 5, 10, 15, 30, 60, 0. Label and description arrive through row.
  return (
    <DesktopSelect
      id={setting}
      {...row}
      value={limit}
      options={(limits.includes(limit) ? limits : [limit, ...limits]).map((minutes) => ({
        value: minutes,
        label: nameOf(Number(minutes)),
      }))}
      onChange={(minutes) => updateDesktopSetting(setting, minutes)}
    />
  )
}

/** From a louder microphone to louder computer sound, in the steps that can be heard. */
const BALANCES: NumberText[] = ['-10', '-5', '0', '5', '10']

export function ScreenRecordingCard() {
  const { t } = useT(recordingSettingsWords)
  // Has to follow the same rule as the switch below, where unset means on, because it decides
  // whether the row for automatic balance is shown.
  const isLevelled = useDesktopSetting('screen_recording_audio_normalize') !== 'false'
  const stored = Number(useDesktopSetting('screen_recording_system_mic_balance') ?? 0)
  // Picks the offered step closest to the stored number. For 7 the distances are 17, 12, 7, 2 and
  // 3, so '5' is shown. The comparison is strict, so on a tie the earlier step wins: 7.5 also
  // gives '5'. This affects the display alone; the stored number stays until the person chooses
  // another step.
  const balance = BALANCES.reduce((nearest, each) =>
    Math.abs(Number(each) - stored) < Math.abs(Number(nearest) - stored) ? each : nearest,
  )
  // Hiding the automatic balance does not change its stored value, so it comes back as it was when
  // levelling is switched on again.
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
