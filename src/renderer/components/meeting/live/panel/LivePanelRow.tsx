import { ResizablePanel } from '@renderer/components/notes/split/ResizablePanel'
import { Button } from '@renderer/components/ui/Button'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { useT } from '@renderer/lib/i18n'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { type ReactNode, useRef } from 'react'
import { liveWords } from '../words'
import { LivePanel, type LivePanelSlots } from './LivePanel'
import {
  clampLivePanelWidth,
  LIVE_PANEL_KEY_STEP_PX,
  LIVE_PANEL_MIN_PX,
  LIVE_THREE_COLUMN_GAP_PX,
  livePanelWide,
  liveThreeColumns,
  liveThreeColumnWidths,
} from './layout'
import { ResizeHandle } from './ResizeHandle'
import { useLivePanelLayout } from './use-live-panel-layout'

/** The transcript with the panel under it, beside it, or as two more columns. No change of layout remounts a slot. */
export function LivePanelRow({ transcript, ...slots }: LivePanelSlots & { transcript: ReactNode }) {
  const { t } = useT(liveWords)
  const { width: rowWidth, ref } = useOwnWidth()
  const { layout, update } = useLivePanelLayout()
  const panel = useRef<HTMLDivElement>(null)
  const isWide = livePanelWide(rowWidth)
  const isThree = liveThreeColumns(rowWidth)
  const columns = liveThreeColumnWidths(rowWidth)
  const width = isThree
    ? columns.notes + LIVE_THREE_COLUMN_GAP_PX + columns.ask
    : clampLivePanelWidth(layout.width, rowWidth)

  const top = (
    <div className="relative flex min-h-0 flex-1 flex-col">
      {/* Every turn is a stop for Tab, and a meeting has hundreds. */}
      <Button size="sm" className="not-focus:sr-only absolute z-sticky bg-pop" onClick={() => panel.current?.focus()}>
        {t('livePanelSkip')}
      </Button>
      {transcript}
    </div>
  )
  const bottom = (
    <div className="flex min-h-0 flex-1" style={isThree ? { paddingInlineStart: LIVE_THREE_COLUMN_GAP_PX } : undefined}>
      {isWide && !isThree && (
        <ResizeHandle
          label={t('livePanelWidth')}
          orientation="vertical"
          value={width}
          min={LIVE_PANEL_MIN_PX}
          max={clampLivePanelWidth(rowWidth, rowWidth)}
          step={LIVE_PANEL_KEY_STEP_PX}
          longStep={4 * LIVE_PANEL_KEY_STEP_PX}
          perPixel={() => 1}
          onChange={(next, isFinal) => update({ width: clampLivePanelWidth(next, rowWidth) }, isFinal)}
        />
      )}
      <div ref={panel} tabIndex={-1} className="flex min-w-0 outline-none" style={{ width: isWide ? width : '100%' }}>
        <LivePanel
          {...slots}
          arrangement={isThree ? 'columns' : isWide ? layout.mode : 'tabs'}
          canSplit={isWide && !isThree}
          split={layout.split}
          onLayout={update}
        />
      </div>
    </div>
  )

  return (
    <div ref={ref} className="flex min-h-80 flex-1 basis-0 flex-col">
      <ResizablePanel
        className="flex-1 basis-0"
        top={top}
        bottom={bottom}
        defaultRatio={0.45}
        minTopPx={96}
        minBottomPx={208}
        storageKey={namespacedCacheKey('live-panel', 'height')}
        fixedLayout={isWide ? 'grid-cols-[minmax(0,1fr)_auto] grid-rows-1' : undefined}
      />
    </div>
  )
}
