import { SPACE_BELOW_TOASTS } from '@renderer/components/page/keep-toasts-above'
import { Spinner } from '@renderer/components/ui/Spinner'
import { directionOf, useT } from '@renderer/lib/i18n'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { type CSSProperties, useEffect, useRef } from 'react'
import { Toaster, toast } from 'sonner'
import { activityCenterWords } from './words'

const ICONS = {
  success: <CircleCheck className="text-ok" />,
  info: <Info className="text-tx2" />,
  warning: <CircleAlert className="text-warn" />,
  error: <TriangleAlert className="text-bad" />,
  loading: <Spinner className="text-tx2" />,
  close: <X className="size-3.5" />,
}

const BUTTON_CLASSES = 'h-7 shrink-0 whitespace-nowrap rounded-chip px-2.5 font-label text-small transition'

const CLASS_NAMES = {
  toast:
    'pointer-events-auto flex w-full items-center gap-x-3 gap-y-2 rounded-menu bg-pop py-3 ps-4 pe-3 text-tx text-ui shadow-pop',
  icon: 'relative flex h-7 w-4 shrink-0 items-center self-start',
  content: 'wrap-anywhere min-w-0 flex-1 py-1',
  title: 'line-clamp-3 font-label',
  description: 'line-clamp-4 text-small text-tx2',
  actionButton: `${BUTTON_CLASSES} bg-fill hover:bg-fill2`,
  cancelButton: `${BUTTON_CLASSES} text-tx2 hover:bg-hover`,
  closeButton: 'order-last -ms-1.5 grid size-7 shrink-0 place-items-center rounded-chip text-tx2 hover:bg-hover',
}

const STYLE = { '--width': '380px', fontFamily: 'inherit', zIndex: 'var(--qv-z-toast)' } as CSSProperties

interface ToastsProps {
  /** Captions float over the lower part of the screen. The buttons in a page's head stay free. */
  isAtTop?: boolean
}

/** In the corner across from the sidebar. */
export function Toasts({ isAtTop = false }: ToastsProps) {
  const { t, lang } = useT(activityCenterWords)
  const dir = directionOf(lang)
  const frame = useRef<HTMLDivElement>(null)
  // A toast may name a recording of the user who leaves.
  useEffect(() => onSignOutCleanup(() => toast.dismiss()), [])
  // Sonner stops its clocks while the pointer is over a toast. It does not hear that the pointer leaves when that toast
  // goes, as after Undo, and the others would stay for ever.
  useWindowEvent('mouseover', ({ target }) => {
    const list = frame.current?.querySelector('ol')
    if (!list || !(target instanceof Element) || list.contains(target)) return
    list.dispatchEvent(new MouseEvent('mouseout', { bubbles: true, relatedTarget: target }))
  })
  return (
    // Sonner answers the next click elsewhere by taking the focus back, and that click is lost. So a click on a toast
    // leaves the focus where it is.
    // biome-ignore lint/a11y/noStaticElementInteractions: nothing happens here, the buttons are inside
    <div ref={frame} className="contents" onMouseDown={(event) => event.preventDefault()}>
      <Toaster
        expand
        closeButton
        dir={dir}
        position={`${isAtTop ? 'top' : 'bottom'}-${dir === 'rtl' ? 'left' : 'right'}`}
        gap={10}
        offset={{ top: 'calc(76px + var(--qv-titlebar))', bottom: `calc(24px + var(${SPACE_BELOW_TOASTS}, 0px))` }}
        icons={ICONS}
        style={STYLE}
        containerAriaLabel={t('toastsLabel')}
        toastOptions={{ unstyled: true, classNames: CLASS_NAMES, closeButtonAriaLabel: t('activityDismiss') }}
      />
    </div>
  )
}
