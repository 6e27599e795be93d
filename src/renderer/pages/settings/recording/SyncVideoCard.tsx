import { useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { normalizeSyncVideoQuality, SYNC_VIDEO_QUALITIES } from '@shared/recordings/sync-video'
import { DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { recordingSettingsWords } from './words'

const TEXTS = {
  recommended: ['settingsSyncVideoRecommended', 'settingsSyncVideoRecommendedDesc'],
  smaller: ['settingsSyncVideoSmaller', 'settingsSyncVideoSmallerDesc'],
  smallest: ['settingsSyncVideoSmallest', 'settingsSyncVideoSmallestDesc'],
} as const

/** What the cloud gets of the screen video of a meeting that was kept here. */
export function SyncVideoCard() {
  const { t } = useT(recordingSettingsWords)
  const quality = normalizeSyncVideoQuality(useDesktopSetting('sync_video_quality'))
  return (
    <SettingsCard title={t('settingsSyncVideo')} note={t('settingsSyncVideoNote')}>
      <SettingsRows>
        <DesktopSelect
          id="sync-video-quality"
          label={t('settingsSyncVideoQuality')}
          description={t(TEXTS[quality][1])}
          value={quality}
          options={SYNC_VIDEO_QUALITIES.map((value) => ({ value, label: t(TEXTS[value][0]) }))}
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
