/*
 * Lists the places that the window can take and sends the chosen one to the main process. One
 * table drives the menu: an entry holds its position, the key of its label and an icon before or
 * after the text. The maximise button uses this as the content of its own menu and hands in its
 * pointer and focus handlers as props.
 */
import type { SnapPosition } from '@bridge/namespaces/window'
import { DropdownMenuContent, DropdownMenuItem, DropdownMenuSeparator } from '@renderer/components/ui/DropdownMenu'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { ArrowLeft, ArrowRight, SquareStop, Undo2 } from 'lucide-react'
import { type ComponentProps, Fragment } from 'react'
import { commandWindow } from './window-command'
import { titleBarWords } from './words'

/**
 * Hidden from screen readers, because the label beside it already names the place.
 */
const THIRD = (
  <span aria-hidden className="w-4 text-center text-tx2">
    ⅓
  </span>
)

/** The arrows point at sides of the screen, so they do not mirror with the language. */
const SNAP_OPTIONS = [
  { position: 'left-half', label: 'titleBarSnapLeftHalf', before: <ArrowLeft /> },
  { position: 'right-half', label: 'titleBarSnapRightHalf', after: <ArrowRight className="ms-auto" /> },
  { position: 'left-third', label: 'titleBarSnapLeftThird', before: THIRD },
  { position: 'right-third', label: 'titleBarSnapRightThird', before: THIRD },
  { position: 'full', label: 'titleBarSnapFullScreen', before: <SquareStop /> },
  { position: 'restore', label: 'titleBarRestore', before: <Undo2 /> },
] as const satisfies { position: SnapPosition; [more: string]: unknown }[]

/** The places on the screen that the window can take. */
export function SnapMenu(props: ComponentProps<typeof DropdownMenuContent>) {
  const { t } = useT(titleBarWords)
  // The menu would otherwise take its name from the trigger, and `aria-labelledby` wins over
  // `aria-label`, so it is cleared. The props come last and may override what stands above them.
  // An entry with its icon after the text is inset, to line up with those that have one in front.
  return (
    <DropdownMenuContent
      align="end"
      aria-label={t('titleBarSnap')}
      aria-labelledby={undefined}
      className="min-w-52"
      {...props}
    >
      {SNAP_OPTIONS.map((option) => (
        <Fragment key={option.position}>
          {option.position === 'restore' && <DropdownMenuSeparator />}
          <DropdownMenuItem
            inset={'after' in option}
            onSelect={() => commandWindow(desktop.window.snap(option.position))}
          >
            {'before' in option && option.before}
            {t(option.label)}
            {'after' in option && option.after}
          </DropdownMenuItem>
        </Fragment>
      ))}
    </DropdownMenuContent>
  )
}
