import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { localStore } from '@renderer/lib/local-store'
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { notesWords } from '../words'

export interface ResizablePanelProps {
  top: ReactNode
  bottom: ReactNode
  /** The top pane's share of the height, from 0 to 1. */
  defaultRatio?: number
  minTopPx?: number
  minBottomPx?: number
  /** Under this key the ratio outlasts a restart. */
  storageKey?: string
  /** Takes the handle away and lays the panes out by these grid classes. The panes stay mounted. */
  fixedLayout?: string
  className?: string
}

const KEY_STEPS: Record<string, number> = { ArrowUp: -0.05, ArrowDown: 0.05, Home: -1, End: 1 }
const PANE_CLASSES = 'flex min-h-0 min-w-0 flex-col'

/** Two panes, one above the other, with a handle between them. */
export function ResizablePanel({
  top,
  bottom,
  defaultRatio = 0.6,
  minTopPx = 120,
  minBottomPx = 100,
  storageKey,
  fixedLayout,
  className,
}: ResizablePanelProps) {
  const { t } = useT(notesWords)
  const panel = useRef<HTMLDivElement>(null)
  const [ratio, setRatio] = useState(() => readRatio(storageKey) ?? defaultRatio)

  function resize(ratioOf: (box: DOMRect) => number) {
    const box = panel.current?.getBoundingClientRect()
    if (!box || box.height <= minTopPx + minBottomPx) return
    const next = Math.min(Math.max(ratioOf(box), minTopPx / box.height), 1 - minBottomPx / box.height)
    setRatio(next)
    if (storageKey) localStore.writeJson(storageKey, next)
  }

  function drag({ currentTarget, pointerId, clientY }: PointerEvent) {
    if (currentTarget.hasPointerCapture(pointerId)) resize((box) => (clientY - box.top) / box.height)
  }

  function step(event: KeyboardEvent) {
    const change = KEY_STEPS[event.key]
    if (!change) return
    event.preventDefault()
    resize(() => ratio + change)
  }

  const rows = `minmax(${minTopPx}px, ${ratio * 100}fr) auto minmax(${minBottomPx}px, ${(1 - ratio) * 100}fr)`
  return (
    <div
      ref={panel}
      className={cn('grid min-h-0 grid-cols-1', fixedLayout, className)}
      style={fixedLayout ? undefined : { gridTemplateRows: rows }}
    >
      <div className={PANE_CLASSES}>{top}</div>
      {!fixedLayout && (
        // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved or hold the grip
        <div
          role="separator"
          tabIndex={0}
          aria-orientation="horizontal"
          aria-label={t('notesResize')}
          aria-valuenow={Math.round(ratio * 100)}
          className="group grid h-4 cursor-row-resize touch-none select-none place-items-center rounded-chip -outline-offset-2"
          onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
          onPointerMove={drag}
          onKeyDown={step}
          onDoubleClick={() => resize(() => defaultRatio)}
        >
          <span className="h-1 w-9 rounded-round bg-line2 transition group-hover:bg-tx3" />
        </div>
      )}
      <div className={PANE_CLASSES}>{bottom}</div>
    </div>
  )
}

function readRatio(storageKey: string | undefined): number | null {
  const stored = storageKey && localStore.readJson(storageKey)
  return typeof stored === 'number' && stored > 0 && stored < 1 ? stored : null
}
