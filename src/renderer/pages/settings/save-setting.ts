import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { setDesktopSetting } from '@renderer/lib/settings'
import type { SettingKey, SettingValue } from '@shared/settings'
import { settingsWords } from './words'

/** Shows the value at once. When it cannot be stored the old one comes back, a toast says so, and it returns false. */
export async function updateDesktopSetting<Key extends SettingKey>(
  key: Key,
  value: SettingValue<Key>,
): Promise<boolean> {
  try {
    await setDesktopSetting(key, value)
    return true
  } catch (error) {
    console.warn('[SettingsV2] setting not saved:', key, error)
    notifyNotSaved()
    return false
  }
}

export function notifyNotSaved(): void {
  const { t } = getT(settingsWords)
  notify('error', t('v2SettingsSaveFailed'), { body: t('notSavedOnComputer') })
}
