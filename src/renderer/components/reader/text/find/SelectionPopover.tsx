import { dictionaryWords } from '@renderer/components/transcript/dictionary/words'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { isFreeKey } from '@renderer/lib/media/player-keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { Seconds } from '@shared/time/durations'
import { BookPlus, Replace, Scissors } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useClipMoment } from '../../media/clip-moment'
import { type ClipRange, clipFromSelection } from '../../media/clip-range'
import { useFindBar } from './find-bar-store'
import { placeOfWords, readSelection, type SelectionPick } from './selection'
import { findWords } from './words'

const EDGE = 8

interface SelectionPopoverProps {
  texts: string[]
  summaryText: string
  duration: Seconds
  /** A clip can be cut from it. Known only some time after the words are there. */
  hasSound: boolean
  /** Without it, words can't be corrected. */
  onAddToDictionary?(heard: string): void
}

interface Selected {
  pick: SelectionPick | null
  clip: ClipRange | null
  /** The middle of the selection's lower edge, in the window. */
  x: number
  y: number
  page: DOMRect
}

/** What can be done with the words that the person has selected. */
export function SelectionPopover({ onAddToDictionary, duration, hasSound, ...texts }: SelectionPopoverProps) {
  const { t } = useT(findWords)
  const dictionary = useT(dictionaryWords)
  const open = useFindBar((bar) => bar.open)
  const openClip = useClipMoment((clip) => clip.open)
  const [selected, setSelected] = useState<Selected | null>(null)
  const clip = hasSound ? selected?.clip : null
  const isShown = Boolean(selected?.pick || clip)

  function read() {
    // Once the selection has settled.
    setTimeout(() => {
      const root = document.querySelector('[data-reader-transcript-scroll]')
      const selection = getSelection()
      if (!root || !selection || selection.isCollapsed || selection.rangeCount === 0) return setSelected(null)
      const range = selection.getRangeAt(0)
      const pick = onAddToDictionary ? readSelection(root, texts) : null
      const clip = root.contains(range.commonAncestorContainer) ? clipFromSelection(root, range, duration) : null
      const { left, width, bottom } = placeOfWords(range)
      setSelected(
        pick || clip ? { pick, clip, x: left + width / 2, y: bottom, page: root.getBoundingClientRect() } : null,
      )
    })
  }
  useWindowEvent('mouseup', read)
  useWindowEvent('keyup', read)
  // Before the reader, which the key would leave.
  useWindowEvent(
    'keydown',
    (event) => {
      if (!isShown || event.key !== 'Escape' || !isFreeKey(event)) return
      event.preventDefault()
      getSelection()?.removeAllRanges()
    },
    { capture: true },
  )
  useEffect(() => {
    const onChange = () => getSelection()?.isCollapsed && setSelected(null)
    document.addEventListener('selectionchange', onChange)
    return () => document.removeEventListener('selectionchange', onChange)
  }, [])
  if (!selected || !isShown) return null
  const { pick, x, y, page } = selected

  const act = (run: () => void) => () => {
    getSelection()?.removeAllRanges()
    run()
  }
  return createPortal(
    <div
      role="toolbar"
      aria-label={t('readerSelectedWords')}
      // The selection stays while a button is pressed.
      onPointerDown={(event) => event.preventDefault()}
      className="fixed z-menu mt-2 flex animate-pop-in gap-1 rounded-menu bg-pop p-1 shadow-pop"
      // In the middle below the words, but not over the sidebar.
      style={{
        left: x,
        top: `min(${y}px, calc(100% - 60px))`,
        translate: `clamp(${page.left + EDGE - x}px, -50%, calc(${page.right - EDGE - x}px - 100%))`,
      }}
    >
      {pick && (
        <>
          <Button variant="ghost" size="sm" onClick={act(() => open(pick))}>
            <Replace />
            {t('readerCorrect')}
          </Button>
          <Button variant="ghost" size="sm" onClick={act(() => onAddToDictionary?.(pick.text))}>
            <BookPlus />
            {dictionary.t('v2DictAdd')}
          </Button>
        </>
      )}
      {clip && (
        <Button variant="ghost" size="sm" onClick={act(() => openClip(clip))}>
          <Scissors />
          {t('readerClipSelection')}
        </Button>
      )}
    </div>,
    document.body,
  )
}
