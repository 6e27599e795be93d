import { type Shortcut, ShortcutRows, useGeneralShortcuts } from '@renderer/components/page/shortcuts'
import { shortcutWords } from '@renderer/components/page/words'
import { useT } from '@renderer/lib/i18n'

export function ShortcutList() {
  const { t } = useT(shortcutWords)
  const { actions, places } = useGeneralShortcuts()
  return (
    <>
      <Group title={t('helpShortcuts')} rows={actions} />
      <Group title={t('shortcutPlaces')} rows={places} />
    </>
  )
}

function Group({ title, rows }: { title: string; rows: Shortcut[] }) {
  return (
    <section>
      <h3 className="mb-1.5 font-strong">{title}</h3>
      <ShortcutRows rows={rows} />
    </section>
  )
}
