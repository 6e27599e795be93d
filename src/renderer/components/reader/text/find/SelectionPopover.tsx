import { dictionaryWords } from '@renderer/components/transcript/dictionary/words'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { BookPlus, Replace } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useFindBar } from './find-bar-store'
import { readSelection, type SelectionPick } from './selection'
import { findWords } from './words'

interface SelectionPopoverProps {
  texts: string[]
  summaryText: string
  onAddToDictionary(heard: string): void
}

/** What can be done with the words that the person has selected. */
export function SelectionPopover({ onAddToDictionary, ...texts }: SelectionPopoverProps) {
  const { t } = useT(findWords)
  const dictionary = useT(dictionaryWords)
  const open = useFindBar((bar) => bar.open)
  const [pick, setPick] = useState<SelectionPick | null>(null)

  function read() {
    // Once the selection has settled.
    setTimeout(() => {
      const root = document.querySelector('[data-reader-transcript-scroll]')
      setPick(root && readSelection(root, texts))
    })
  }
  useWindowEvent('mouseup', read)
  useWindowEvent('keyup', read)
  useEffect(() => {
    const onChange = () => getSelection()?.isCollapsed && setPick(null)
    document.addEventListener('selectionchange', onChange)
    return () => document.removeEventListener('selectionchange', onChange)
  }, [])
  if (!pick) return null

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
      className="fixed z-menu mt-2 flex -translate-x-1/2 animate-pop-in gap-1 rounded-menu bg-pop p-1 shadow-pop"
      style={{ left: `clamp(140px, ${pick.x}px, calc(100% - 140px))`, top: `min(${pick.y}px, calc(100% - 60px))` }}
    >
      <Button variant="ghost" size="sm" onClick={act(() => open(pick))}>
        <Replace />
        {t('readerCorrect')}
      </Button>
      <Button variant="ghost" size="sm" onClick={act(() => onAddToDictionary(pick.text))}>
        <BookPlus />
        {dictionary.t('v2DictAdd')}
      </Button>
    </div>,
    document.body,
  )
}
