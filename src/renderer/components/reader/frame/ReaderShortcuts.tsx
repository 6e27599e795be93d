import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { Kbd } from '@renderer/components/ui/Kbd'
import { isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { isFreeKey, type PlayerKeys, playerKeyAction } from '@renderer/lib/media/player-keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { shortcutKey } from '@shared/key-chords'
import { readerFrameWords } from './words'

interface ReaderShortcutsProps extends PlayerKeys {
  /** Shows the list of the keys. */
  open: boolean
  onOpenChange(open: boolean): void
  /** The reader was opened from a list. */
  withList: boolean
  onNext?: () => void
  onPrevious?: () => void
  onBack(): void
}

/** The single keys that work everywhere in the reader, and the dialog that lists them. */
export function ReaderShortcuts(props: ReaderShortcutsProps) {
  const { t } = useT(readerFrameWords)

  useWindowEvent('keydown', (event) => {
    if (!isFreeKey(event)) return
    const action = actionOf(event, props)
    if (!action) return
    event.preventDefault()
    action()
  })

  const rows: [action: string, ...keys: string[]][] = [
    [t('readerKeysPlay'), 'Space'],
    [t('readerKeysSeek'), '←', '→'],
    ...(props.withList ? [[t('readerKeysList'), 'J', 'K'] satisfies [string, ...string[]]] : []),
    [t('readerKeysParagraph'), '↑', '↓'],
    [t('readerKeysAsk'), shortcutLabel('J')],
    [t('readerKeysFind'), isMacPlatform() ? '⌃H' : 'Ctrl H'],
    [t('readerKeysBack'), 'Esc'],
    [t('readerKeysThese'), '?'],
  ]

  return (
    <Dialog open={props.open} onOpenChange={props.onOpenChange}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('readerShortcuts')}</DialogTitle>
        </DialogHeader>
        <dl>
          {rows.map(([action, ...keys]) => (
            <div key={action} className="flex items-baseline justify-between gap-4 py-1.5">
              <dt className="text-tx2">{action}</dt>
              <dd className="flex gap-1.5">
                {keys.map((key) => (
                  <Kbd key={key} className="rounded-mark bg-fill px-1.5 py-0.5 text-tx2">
                    {key}
                  </Kbd>
                ))}
              </dd>
            </div>
          ))}
        </dl>
      </DialogContent>
    </Dialog>
  )
}

function actionOf(event: KeyboardEvent, props: ReaderShortcutsProps): (() => void) | undefined {
  const { withList, onNext, onPrevious, onBack, onOpenChange } = props
  switch (shortcutKey(event)) {
    case 'j':
    case 'J':
      return withList && !event.shiftKey ? onNext : undefined
    case 'k':
    case 'K':
      return withList && !event.shiftKey ? onPrevious : undefined
    case '?':
      return () => onOpenChange(true)
    case 'Escape':
      return document.fullscreenElement ? undefined : onBack
  }
  return playerKeyAction(event, props)
}
