/** The keys that work everywhere, as Help and Settings list them. */

import { Kbd } from '@renderer/components/ui/Kbd'
import { isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { RECORDING_HOTKEY_LABEL, RECORDING_HOTKEY_MAC_LABEL } from '@shared/recordings/hotkey'
import { shortcutWords } from './words'

/** Key names are the same in every language. */
export type Shortcut = [action: string, ...keys: string[]]

export function useGeneralShortcuts(isMac = isMacPlatform()): { actions: Shortcut[]; places: Shortcut[] } {
  const { t } = useT(shortcutWords)
  const label = (key: string) => shortcutLabel(key, isMac)
  return {
    actions: [
      [
        t(launchValues.hasGlobalShortcuts ? 'helpShortcutRecordAnywhere' : 'sidebarRecord'),
        isMac ? RECORDING_HOTKEY_MAC_LABEL : RECORDING_HOTKEY_LABEL,
      ],
      [t('helpShortcutNew'), label(SHORTCUTS.newMenu)],
      [t('shortcutUpload'), label(SHORTCUTS.upload)],
      [t('helpShortcutSearch'), label(SHORTCUTS.search)],
      [t('shortcutFind'), label(SHORTCUTS.find)],
      [t('helpShortcutBack'), label(SHORTCUTS.back), ...(isMac ? [] : ['Alt ←'])],
      [t('helpShortcutForward'), label(SHORTCUTS.forward), ...(isMac ? [] : ['Alt →'])],
      [t('shortcutQuit'), label(SHORTCUTS.quit)],
    ],
    places: SHORTCUTS.navigation.map((place, index) => [t(place.label), label(String(index + 1))]),
  }
}

export function ShortcutRows({ rows }: { rows: Shortcut[] }) {
  return (
    <dl>
      {rows.map(([action, ...keys]) => (
        <div key={action} className="flex items-baseline justify-between gap-4 py-1">
          <dt className="text-tx2">{action}</dt>
          <dd dir="ltr" className="flex shrink-0 gap-1">
            {keys.map((key) => (
              <Kbd key={key} className="rounded-mark bg-fill px-1.5 py-0.5 text-tx2 tabular-nums">
                {key}
              </Kbd>
            ))}
          </dd>
        </div>
      ))}
    </dl>
  )
}
