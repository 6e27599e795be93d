import { Kbd } from '@renderer/components/ui/Kbd'
import { isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { RECORDING_HOTKEY_LABEL, RECORDING_HOTKEY_MAC_LABEL } from '@shared/recordings/hotkey'
import { frameWords } from '../words'

export function ShortcutList() {
  const { t } = useT(frameWords)
  const actions: Row[] = [
    [t('helpShortcutNew'), shortcutLabel(SHORTCUTS.newMenu)],
    [t('newMenuUpload'), shortcutLabel(SHORTCUTS.upload)],
    [t('helpShortcutSearch'), shortcutLabel(SHORTCUTS.search)],
    [t('findLabel'), shortcutLabel(SHORTCUTS.find)],
    [t('helpShortcutBack'), shortcutLabel(SHORTCUTS.back)],
    [t('helpShortcutForward'), shortcutLabel(SHORTCUTS.forward)],
    [t('helpShortcutRecordAnywhere'), isMacPlatform() ? RECORDING_HOTKEY_MAC_LABEL : RECORDING_HOTKEY_LABEL],
    [t('quit'), shortcutLabel(SHORTCUTS.quit)],
  ]
  const places = SHORTCUTS.navigation.map(({ label }, index): Row => [t(label), shortcutLabel(String(index + 1))])

  return (
    <>
      <Rows title={t('helpShortcuts')} rows={actions} />
      <Rows title={t('searchPlaces')} rows={places} />
    </>
  )
}

type Row = [action: string, keys: string]

function Rows({ title, rows }: { title: string; rows: Row[] }) {
  return (
    <section>
      <h3 className="mb-1.5 font-strong">{title}</h3>
      <dl>
        {rows.map(([action, keys]) => (
          <div key={keys} className="flex items-baseline justify-between gap-4 py-1">
            <dt className="text-tx2">{action}</dt>
            <dd>
              <Kbd className="rounded-mark bg-fill px-1.5 py-0.5 text-tx2 tabular-nums">{keys}</Kbd>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
