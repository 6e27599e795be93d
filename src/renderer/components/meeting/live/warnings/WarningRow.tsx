import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { ChevronDown, CircleAlert } from 'lucide-react'
import { type ReactNode, type RefCallback, useCallback, useId, useState } from 'react'
import { LiveChips } from '../header/LiveChips'
import { liveWords } from '../words'

/** The chips, and under them the meeting's banners. These can be folded away, until a new one comes. */
export function WarningRow({ children }: { children: ReactNode }) {
  const { t } = useT(liveWords)
  const id = useId()
  const [{ total, urgent, isFolded }, setRow] = useState({ total: 0, urgent: 0, isFolded: false })

  const watch = useCallback<RefCallback<HTMLElement>>((element: HTMLElement) => {
    function count() {
      const { total, urgent } = countWarnings(element)
      setRow((row) => ({ total, urgent, isFolded: row.isFolded && total <= row.total }))
    }
    const observer = new MutationObserver(count)
    observer.observe(element, { childList: true, subtree: true })
    count()
    return () => observer.disconnect()
  }, [])

  // A single one has a way out of its own, and the words need the room.
  const canFold = total > urgent && (total > 1 || isFolded)
  return (
    <>
      <LiveChips>
        {canFold && (
          <Button
            variant="ghost"
            size="sm"
            aria-controls={id}
            aria-expanded={!isFolded}
            className="ms-auto h-6.5 aria-expanded:bg-transparent"
            onClick={() => setRow({ total, urgent, isFolded: !isFolded })}
          >
            <CircleAlert className="size-3.5 text-warn" />
            {t('liveWarningCount', { count: total })}
            <ChevronDown className={cn('size-3.5', !isFolded && 'rotate-180')} />
          </Button>
        )}
      </LiveChips>
      <div
        ref={watch}
        id={id}
        className={cn(
          'flex max-h-[25vh] shrink-0 flex-col gap-2 overflow-y-auto',
          isFolded && '*:not-data-urgent:hidden',
          (isFolded ? urgent : total) === 0 && 'hidden',
        )}
      >
        {children}
      </div>
    </>
  )
}

/** Banners decide for themselves whether they show, so they are counted where they are drawn. */
function countWarnings(row: Element): { total: number; urgent: number } {
  let [urgent, others] = [0, 0]
  for (const child of row.children) {
    if (child.hasAttribute('data-urgent')) urgent += child.childElementCount
    else others++
  }
  return { total: urgent + others, urgent }
}
