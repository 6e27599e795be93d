import { type Shortcut, ShortcutRows, useGeneralShortcuts } from '@renderer/components/page/shortcuts'
import { shortcutWords } from '@renderer/components/page/words'
import { readerFrameWords } from '@renderer/components/reader/frame/words'
import { isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { shortcutSettingsWords } from './words'

interface ShortcutGroup {
  title: string
  note?: string
  rows: Shortcut[]
}

export function ShortcutsSection() {
  const { t } = useT(shortcutSettingsWords)
  const general = useT(shortcutWords)
  const reader = useT(readerFrameWords)
  const { actions, places } = useGeneralShortcuts()
  const isMac = isMacPlatform()

  const groups: Record<string, ShortcutGroup> = {
    everywhere: {
      title: t('shortcutsEverywhere'),
      note: launchValues.hasGlobalShortcuts ? t('shortcutsEverywhereNote') : undefined,
      rows: actions,
    },
    places: { title: general.t('shortcutPlaces'), note: t('shortcutsPlacesNote'), rows: places },
    meeting: {
      title: t('shortcutsMeeting'),
      note: t('shortcutsMeetingNote'),
      rows: [
        [t('shortcutMeetingAsk'), shortcutLabel('J')],
        [t('shortcutMeetingEnhance'), shortcutLabel(isMac ? '⇧↩' : 'Shift Enter')],
        [t('shortcutMeetingSave'), shortcutLabel(isMac ? '⌥S' : 'Alt S')],
        [t('shortcutMeetingDiscard'), shortcutLabel(isMac ? '⇧D' : 'Shift D')],
      ],
    },
    reader: {
      title: t('shortcutsReader'),
      note: t('shortcutsReaderNote'),
      rows: [
        [reader.t('readerKeysPlay'), 'Space'],
        [reader.t('readerKeysSeek'), '← →'],
        [reader.t('readerKeysList'), 'J K'],
        [reader.t('readerKeysAsk'), shortcutLabel('J')],
        [reader.t('readerKeysFind'), isMac ? '⌃H' : 'Ctrl H'],
        [reader.t('readerKeysBack'), 'Esc'],
        [reader.t('readerKeysThese'), '?'],
      ],
    },
  }
  const cards = Object.entries(groups).map(([id, { title, note, rows }]) => [
    id,
    <SettingsCard key={id} title={title} note={note}>
      <ShortcutRows rows={rows} />
    </SettingsCard>,
  ])
  return <SettingsCards cards={Object.fromEntries(cards)} />
}
