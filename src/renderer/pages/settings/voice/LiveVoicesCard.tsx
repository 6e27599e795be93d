import { useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { LIVE_SPEAKER_MODEL_CAMPPLUS, LIVE_SPEAKER_MODEL_TITANET_SMALL } from '@shared/live-speakers/params'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { voiceSettingsWords } from './words'

/** A select has no empty value, which stands for the automatic choice in the setting. */
const AUTOMATIC = 'auto'

/** Product names, the same in every language. */
const MODELS = [
  { value: LIVE_SPEAKER_MODEL_CAMPPLUS, label: 'CAM++' },
  { value: LIVE_SPEAKER_MODEL_TITANET_SMALL, label: 'TitaNet small' },
]

/** For the advanced page of Local Mode. */
export function LiveVoicesCard() {
  const { t } = useT(voiceSettingsWords)
  const stored = useDesktopSetting('live_speaker_model')
  return (
    <SettingsCard title={t('liveVoicesTitle')}>
      <SettingsRows>
        <DesktopToggle
          id="live-speaker-labels"
          label={t('liveVoicesSwitch')}
          description={t('liveVoicesSwitchNote')}
          checked={useDesktopSetting('live_speaker_labels') !== 'false'}
          onChange={(isOn) => updateDesktopSetting('live_speaker_labels', `${isOn}`)}
        />
        <DesktopSelect
          id="live-speaker-model"
          label={t('liveVoicesModel')}
          description={t('liveVoicesModelNote')}
          value={MODELS.some(({ value }) => value === stored) ? (stored as string) : AUTOMATIC}
          options={[{ value: AUTOMATIC, label: t('liveVoicesAutomatic') }, ...MODELS]}
          onChange={(model) => updateDesktopSetting('live_speaker_model', model === AUTOMATIC ? '' : model)}
        />
      </SettingsRows>
    </SettingsCard>
  )
}
