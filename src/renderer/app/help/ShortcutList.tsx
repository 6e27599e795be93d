/*
 * Shows the general shortcuts in two titled groups, actions above places, with the rows of both
 * groups coming from a single call of the shortcuts hook.
 */
import { KeyRows } from '@renderer/components/help/SectionHelp'
import { useGeneralShortcuts } from '@renderer/components/page/shortcuts'
import { shortcutWords } from '@renderer/components/page/words'
import { useT } from '@renderer/lib/i18n'

export function ShortcutList() {
  const { t } = useT(shortcutWords)
  const { actions, places } = useGeneralShortcuts()
  return (
    <>
      <KeyRows title={t('helpShortcuts')} rows={actions} />
      <KeyRows title={t('shortcutPlaces')} rows={places} />
    </>
  )
}
