import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { whenTranscriptDrawn } from '@renderer/lib/reader/follow-along'
import { ArrowUpToLine, PanelBottomOpen } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { readerFrameWords } from './words'

interface SideColumnJumpProps {
  /** What scrolls the text and the column below it. */
  scroller: RefObject<HTMLElement | null>
  column: RefObject<HTMLElement | null>
}

/** In a narrow window speakers and chapters stand below the text, which may be hours long. Leads there and back. */
export function SideColumnJump({ scroller, column }: SideColumnJumpProps) {
  const { t } = useT(readerFrameWords)
  const [isShown, setShown] = useState(true)
  const placeInText = useRef<number>(null)
  const stopWaiting = useRef<() => void>(null)

  useEffect(() => {
    if (!column.current) return
    // On a busy page one call may bring several changes, the newest last.
    const observer = new IntersectionObserver((entries) => setShown(entries.at(-1)?.isIntersecting ?? false))
    observer.observe(column.current)
    return () => observer.disconnect()
  }, [column])

  function toColumn() {
    placeInText.current = scroller.current?.scrollTop ?? 0
    column.current?.focus({ preventScroll: true })
    column.current?.scrollIntoView()
    // Lines that are still being drawn push the column away.
    stopWaiting.current = whenTranscriptDrawn(document, () => column.current?.scrollIntoView())
  }

  function toText() {
    stopWaiting.current?.()
    scroller.current?.scrollTo({ top: placeInText.current ?? 0 })
    placeInText.current = null
  }

  if (isShown && placeInText.current === null) return null
  return (
    <IconButton
      size="sm"
      label={t(isShown ? 'readerBackToText' : 'readerToSide')}
      onClick={isShown ? toText : toColumn}
      className="@min-[62.5rem]/reader:hidden shrink-0"
    >
      {isShown ? <ArrowUpToLine /> : <PanelBottomOpen />}
    </IconButton>
  )
}
