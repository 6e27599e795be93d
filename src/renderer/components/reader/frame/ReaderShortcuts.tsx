import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { Kbd } from '@renderer/components/ui/Kbd'
import { isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { Seconds } from '@shared/time/durations'
import { readerFrameWords } from './words'

const STEP: Seconds = 5
const TYPED_INTO =
  'input, textarea, select, [contenteditable=""], [contenteditable="true"], [role=textbox], [role=combobox]'
/** Controls that have a use of their own for the space bar or the arrow keys. */
const USES_KEY =
  'button, a, summary, audio, video, [role=slider], [role=tab], [role=radio], [role=option], [role^=menuitem]'
const OPEN_OVERLAY = ':is([role=dialog], [role=alertdialog], [role=menu], [role=listbox])[data-state=open]'

interface ReaderShortcutsProps {
  /** Shows the list of the keys. */
  open: boolean
  onOpenChange(open: boolean): void
  canPlay(): boolean
  /** The reader was opened from a list. */
  withList: boolean
  onNext?: () => void
  onPrevious?: () => void
  onBack(): void
  onPlayPause(): void
  onSeekBy(seconds: Seconds): void
}

export function isFreeKey(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || isComposing(event)) return false
  const { target } = event
  return !(target instanceof HTMLElement && (target.isContentEditable || target.closest(TYPED_INTO)))
}

/** The single keys that work everywhere in the reader, and the dialog that lists them. */
export function ReaderShortcuts(props: ReaderShortcutsProps) {
  const { t } = useT(readerFrameWords)

  useWindowEvent('keydown', (event) => {
    if (!isFreeKey(event) || document.querySelector(OPEN_OVERLAY)) return
    const action = actionOf(event, props)
    if (!action) return
    event.preventDefault()
    action()
  })

  const rows: [action: string, ...keys: string[]][] = [
    [t('readerKeysPlay'), 'Space'],
    [t('readerKeysSeek'), '←', '→'],
    ...(props.withList ? [[t('readerKeysList'), 'J', 'K'] satisfies [string, ...string[]]] : []),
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
  const { withList, onNext, onPrevious, onBack, onOpenChange, canPlay, onPlayPause, onSeekBy } = props
  switch (event.key) {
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
  const isTaken = event.target instanceof Element && event.target.closest(USES_KEY)
  if (isTaken || !canPlay()) return undefined
  if (event.key === ' ') return onPlayPause
  if (event.key === 'ArrowLeft') return () => onSeekBy(-STEP)
  return event.key === 'ArrowRight' ? () => onSeekBy(STEP) : undefined
}
