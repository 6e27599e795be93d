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

/** `mac` shows every combination as a Mac prints it. */
export function ShortcutsSection({ mac = isMacPlatform() }: { mac?: boolean }) {
  const { t } = useT(shortcutSettingsWords)
  const general = useT(shortcutWords)
  const reader = useT(readerFrameWords)
  const { actions, places } = useGeneralShortcuts(mac)
  const label = (key: string) => shortcutLabel(key, mac)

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
        [t('shortcutMeetingAsk'), label('J')],
        [t('shortcutMeetingEnhance'), label(mac ? '⇧↩' : 'Shift Enter')],
        [t('shortcutMeetingSave'), label(mac ? '⌥S' : 'Alt S')],
        [t('shortcutMeetingDiscard'), label(mac ? '⇧D' : 'Shift D')],
      ],
    },
    reader: {
      title: t('shortcutsReader'),
      note: t('shortcutsReaderNote'),
      rows: [
        [reader.t('readerKeysPlay'), 'Space'],
        [reader.t('readerKeysSeek'), '← →'],
        [reader.t('readerKeysList'), 'J K'],
        [reader.t('readerKeysAsk'), label('J')],
        [reader.t('readerKeysFind'), mac ? '⌃H' : 'Ctrl H'],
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
