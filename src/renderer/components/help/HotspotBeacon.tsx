/*
 * Places a small pulsing button at a control or at selected text and explains it in a popover.
 * `HotspotBeacon` gets a rectangle from one of two hooks, one following an element and the other
 * the selection, and draws the `Beacon` there through a portal. Dismissal is kept under the
 * hotspot's key; once it is set, nothing is drawn and both hooks stop listening.
 */
import { Button } from '@renderer/components/ui/Button'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { hotspotKey as keyOf, useHelpDismissed } from './dismissals'
import { helpWords } from './words'

/** Time to get from the beacon to what it says. */
const HOVER_CLOSE_DELAY_MS = 200

/** In the window's coordinates. */
interface AnchorRect {
  top: number
  left: number
  width: number
  height: number
}

type HotspotBeaconProps = { hotspotKey: string; title: string; body: string } & (
  | { trigger?: 'mount'; anchorRef: RefObject<HTMLElement | null> }
  /** Shown once the person has selected text in that element. */
  | { trigger: 'first-selection'; targetSelector: string }
)

/** Points at one control, until the person has read what it says. */
export function HotspotBeacon({ hotspotKey, title, body, ...at }: HotspotBeaconProps) {
  const { dismissed, dismiss } = useHelpDismissed(keyOf(hotspotKey))
  const anchorRef = at.trigger === 'first-selection' ? null : at.anchorRef
  const selector = at.trigger === 'first-selection' ? at.targetSelector : ''
  // Hooks have to run on every render, so both are called, and the one that is not wanted gets a
  // null anchor or an empty selector and stays idle.
  const anchor = useAnchorRect(anchorRef, !dismissed)
  // Whoever opens the menu of what they selected finds it there.
  const selection = useFirstSelectionTrigger(selector, selector !== '' && !dismissed, dismiss)
  const rect = anchorRef ? anchor : selection
  if (dismissed || !rect) return null
  // The portal keeps the fixed position relative to the window; a transformed parent would
  // otherwise shift it.
  return createPortal(<Beacon rect={rect} title={title} body={body} onDismiss={dismiss} />, document.body)
}

interface BeaconProps {
  rect: AnchorRect
  title: string
  body: string
  onDismiss(): void
}

/**
 * Sits centred on the top right corner of the rectangle: with `left` 100, `width` 40 and `top` 20
 * its middle is at 140, 20.
 */
function Beacon({ rect, title, body, onDismiss }: BeaconProps) {
  const { t } = useT(helpWords)
  const [isOpen, setOpen] = useState(false)
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Without this a timer could still fire after the beacon is gone.
  useEffect(() => () => clearTimeout(closing.current), [])

  function stayOpen() {
    clearTimeout(closing.current)
    setOpen(true)
  }
  function closeSoon() {
    clearTimeout(closing.current)
    // The last argument is handed to `setOpen`, so this closes the popover after the delay unless
    // `stayOpen` clears the timer first.
    closing.current = setTimeout(setOpen, HOVER_CLOSE_DELAY_MS, false)
  }
  // The button and the popover share these handlers. Leaving one starts the timer and entering the
  // other stops it, so the pointer can cross the gap between them.
  const hover = { onPointerEnter: stayOpen, onPointerLeave: closeSoon }

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverAnchor asChild>
        <button
          type="button"
          aria-label={t('helpHotspotLabel', { title })}
          aria-expanded={isOpen}
          style={{ top: rect.top, left: rect.left + rect.width }}
          className="fixed z-dock grid size-5 -translate-1/2 place-items-center rounded-round before:size-2 before:animate-beckon before:rounded-round before:bg-acc2"
          onClick={stayOpen}
          {...hover}
        />
      </PopoverAnchor>
      <PopoverContent aria-label={title} onOpenAutoFocus={(event) => event.preventDefault()} {...hover}>
        <p className="font-strong">{title}</p>
        <p className="mt-1 text-pretty text-tx2">{body}</p>
        <Button size="sm" className="mt-3" onClick={onDismiss}>
          {t('helpGotIt')}
        </Button>
      </PopoverContent>
    </Popover>
  )
}

/** Follows the element. Null while it is not on screen. */
function useAnchorRect(anchor: RefObject<HTMLElement | null> | null, enabled: boolean): AnchorRect | null {
  const [rect, setRect] = useState<AnchorRect | null>(null)
  useEffect(() => {
    // The ref is read when the effect runs, so the element has to be mounted by then.
    const element = anchor?.current
    if (!enabled || !element) return
    const place = () => setRect(element.checkVisibility() ? element.getBoundingClientRect() : null)
    // An observer also reports once when it starts to watch, which gives the first position
    // without a call of its own.
    const sizes = new ResizeObserver(place)
    // The parents are watched as well, because a change in their size can move the element while
    // its own size stays the same.
    for (let box: HTMLElement | null = element; box; box = box.parentElement) sizes.observe(box)
    // Scroll events of inner boxes do not bubble; listening in the capture phase catches them too.
    window.addEventListener('scroll', place, true)
    return () => {
      sizes.disconnect()
      window.removeEventListener('scroll', place, true)
    }
  }, [anchor, enabled])
  return rect
}

/** Where the latest text is that was selected inside the target; null before the first. */
function useFirstSelectionTrigger(
  targetSelector: string,
  enabled: boolean,
  onContextMenu: () => void,
): AnchorRect | null {
  const [rect, setRect] = useState<AnchorRect | null>(null)
  // `dismiss` is a new function on each render. The effect event calls the latest one without
  // setting up the listeners again.
  const onMenu = useEffectEvent(onContextMenu)
  useEffect(() => {
    const target = enabled ? document.querySelector(targetSelector) : null
    if (!target) return
    // One signal for both listeners, so a single `abort` removes them.
    const events = new AbortController()
    const { signal } = events
    target.addEventListener('contextmenu', () => onMenu(), { signal })
    document.addEventListener(
      'selectionchange',
      () => {
        const selected = document.getSelection()
        // Clearing the selection leaves the last rectangle in place, so the beacon does not vanish
        // when the person clicks elsewhere.
        if (!selected || selected.isCollapsed || selected.rangeCount === 0) return
        const range = selected.getRangeAt(0)
        const { top, left, width, height } = range.getBoundingClientRect()
        // A selection that reaches beyond the target has its common ancestor outside and is
        // ignored, and so is one without any extent.
        if (target.contains(range.commonAncestorContainer) && (width > 0 || height > 0)) {
          setRect({ top, left, width, height })
        }
      },
      { signal },
    )
    return () => events.abort()
  }, [targetSelector, enabled])
  return rect
}
