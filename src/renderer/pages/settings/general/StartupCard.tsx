import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { getT, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useDesktopSetting } from '@renderer/lib/settings'
import { DesktopToggle, SettingsRow, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { generalWords } from './words'

/** How the application starts, and the size of its window. */
export function StartupCard() {
  const { t } = useT(generalWords)
  return (
    <SettingsCard title={t('settingsStartupTitle')} note={t('settingsStartupDesc')}>
      <SettingsRows>
        <DesktopToggle
          id="launch-on-startup"
          label={t('settingsLaunchOnStartup')}
          description={t('settingsLaunchOnStartupDesc')}
          checked={useDesktopSetting('launch_on_startup') === 'true'}
          onChange={setLaunchOnStartup}
        />
        <DesktopToggle
          id="start-minimized-to-tray"
          label={t('settingsStartMinimized')}
          description={t('settingsStartMinimizedDesc')}
          checked={useDesktopSetting('start_minimized') === 'true'}
          onChange={(isOn) => updateDesktopSetting('start_minimized', `${isOn}`)}
        />
        <ResetWindowSizeRow />
      </SettingsRows>
    </SettingsCard>
  )
}

/** The system's login item follows the stored setting, so that the two never differ. */
async function setLaunchOnStartup(isOn: boolean): Promise<void> {
  if (!(await updateDesktopSetting('launch_on_startup', `${isOn}`))) return
  try {
    await desktop.settings.applyStartup(isOn)
  } catch (error) {
    console.warn('[Settings] the login item was not changed:', error)
    notify('error', getT(generalWords).t('settingsLaunchOnStartupFailed'))
    await updateDesktopSetting('launch_on_startup', `${!isOn}`)
  }
}

function ResetWindowSizeRow() {
  const { t } = useT(generalWords)
  const [reset, isResetting] = useBusyAction(async () => {
    try {
      await desktop.window.resetSize()
    } catch (error) {
      console.warn('[Settings] reset window size failed:', error)
      notify('error', t('windowResetSizeFailed'))
    }
  })
  return (
    <SettingsRow label={t('windowSize')} description={t('windowResetSizeDesc')}>
      <Button data-testid="reset-window-size" loading={isResetting} onClick={() => reset()}>
        {t('windowResetSizeButton')}
      </Button>
    </SettingsRow>
  )
}
