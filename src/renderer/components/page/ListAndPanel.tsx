import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ELEVATION } from '@renderer/components/ui/elevation'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { useEscapeToGoBack } from '@renderer/lib/navigation/use-escape-to-go-back'
import { ArrowLeft } from 'lucide-react'
import { type ReactNode, type RefCallback, useEffect, useRef } from 'react'

const TWO_COLUMNS_FROM = 940
const THREE_COLUMNS_FROM = 1600
const STEPS = [TWO_COLUMNS_FROM, THREE_COLUMNS_FROM]

/** In a list that is one stop for Tab the row that was used last, in another the first. */
const ROW_TO_FOCUS = 'tr a[tabindex="0"], li a, li button'

interface PageRoom {
  /** For the list or what is picked, not for both. */
  isNarrow: boolean
  /** For a third column. */
  isWide: boolean
  ref: RefCallback<HTMLElement>
}

/** What fits beside each other in this page. */
export function usePageRoom(): PageRoom {
  const { width, ref } = useOwnWidth(STEPS)
  return { isNarrow: width < TWO_COLUMNS_FROM, isWide: width >= THREE_COLUMNS_FROM, ref }
}

interface ListAndPanelProps {
  room: PageRoom
  list: ReactNode
  /** Null while nothing is picked. */
  panel: ReactNode
  panelLabel: string
  /** What stands beside the panel of a wide page. */
  third?: ReactNode
  /** The person has picked something, so that a narrow page shows it in place of the list. */
  isPicked: boolean
  /** To the list of a narrow page: by `useGoBackTo` where the address names what is picked. */
  back: { label: string; onBack(): void }
}

/** A list, and beside it what is picked. Goes into a page that fills its height. */
export function ListAndPanel({ room, list, panel, panelLabel, third, isPicked, back }: ListAndPanelProps) {
  const isPanelAlone = room.isNarrow && isPicked
  useEscapeToGoBack(() => isPanelAlone && back.onBack())
  const listBox = useRef<HTMLDivElement>(null)
  const wasPanelAlone = useRef(false)
  useEffect(() => {
    if (wasPanelAlone.current && !isPanelAlone) {
      // What had the focus is hidden by then, and a long list has drawn its rows.
      afterTwoFrames(() => takeLostFocus(listBox.current?.querySelector<HTMLElement>(ROW_TO_FOCUS) ?? null))
    }
    wasPanelAlone.current = isPanelAlone
  }, [isPanelAlone])

  return (
    <>
      <div ref={room.ref} className="absolute inset-x-0 top-0" />
      <div className="flex min-h-0 flex-1 gap-6">
        {/* Hidden rather than gone, so that it comes back at the same place. */}
        <div
          ref={listBox}
          className={cn(
            'flex min-w-0 flex-1 flex-col',
            isPanelAlone && 'hidden',
            room.isWide && Boolean(panel) && 'max-w-275',
          )}
        >
          {list}
        </div>
        {panel && (isPanelAlone || !room.isNarrow) && (
          <aside
            aria-label={panelLabel}
            className={cn(
              'flex flex-col gap-6 overflow-y-auto',
              isPanelAlone
                ? '-mx-gutter min-w-0 flex-1 px-gutter pt-4 pb-8'
                : [ELEVATION[2], 'mb-6 max-h-[calc(100%-24px)] shrink-0 self-start rounded-card p-6'],
              !isPanelAlone && (room.isWide ? 'w-115' : 'w-95'),
            )}
          >
            {isPanelAlone && <BackToList {...back} />}
            {panel}
          </aside>
        )}
        {panel && third && room.isWide && (
          <div className="flex min-w-85 flex-1 flex-col gap-6 overflow-y-auto pb-6">{third}</div>
        )}
      </div>
    </>
  )
}

function BackToList({ label, onBack }: ListAndPanelProps['back']) {
  const button = useRef<HTMLButtonElement>(null)
  // The row that was pressed is hidden by then.
  useEffect(() => afterTwoFrames(() => takeLostFocus(button.current)), [])
  return (
    <Button ref={button} variant="ghost" className="-ms-3 self-start" onClick={onBack}>
      <ArrowLeft className="rtl:-scale-x-100" />
      {label}
    </Button>
  )
}

function afterTwoFrames(run: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(run))
}
