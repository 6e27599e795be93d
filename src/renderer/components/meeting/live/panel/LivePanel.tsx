import { cn } from '@renderer/components/ui/cn'
import { ELEVATION } from '@renderer/components/ui/elevation'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Tabs, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { useT } from '@renderer/lib/i18n'
import { PanelTop, Rows2, Sparkles } from 'lucide-react'
import { type ReactNode, useId, useRef, useState } from 'react'
import { liveWords } from '../words'
import { AskPane, AskTextSizeButtons } from './AskPane'
import {
  clampLiveSplit,
  LIVE_SPLIT_DEFAULT,
  LIVE_SPLIT_KEY_STEP,
  LIVE_SPLIT_MAX,
  LIVE_SPLIT_MIN,
  LIVE_THREE_COLUMN_GAP_PX,
  type LivePanelLayout,
  type LivePanelTab,
} from './layout'
import { ResizeHandle } from './ResizeHandle'
import type { UpdateLayout } from './use-live-panel-layout'

export interface LivePanelSlots {
  notes: ReactNode
  notesTools?: ReactNode
  ask: ReactNode
  askRequest?: number
}

interface LivePanelProps extends LivePanelSlots {
  arrangement: LivePanelLayout['mode'] | 'columns'
  /** There is room to choose between tabs and the split. */
  canSplit: boolean
  split: number | null
  onLayout: UpdateLayout
}

const CARD_CLASSES = ['rounded-card', ELEVATION[2]]
const COLUMN_CLASSES = 'flex min-h-0 min-w-0 flex-col'
const BAR_CLASSES = 'flex h-12 shrink-0 items-center gap-1 ps-5.5 pe-3 pt-1'

export function LivePanel(props: LivePanelProps) {
  const { notes, notesTools, ask, askRequest = 0, arrangement, canSplit, onLayout } = props
  const { t } = useT(liveWords)
  const id = useId()
  const panel = useRef<HTMLDivElement>(null)
  const [tab, setTab] = useState<LivePanelTab>('notes')
  const [ownRequests, setOwnRequests] = useState(0)
  const request = askRequest + ownRequests
  const [shownRequest, setShownRequest] = useState(request)
  if (request !== shownRequest) {
    setShownRequest(request)
    setTab('ask')
  }

  const [isTabs, isSplit, isColumns] = [arrangement === 'tabs', arrangement === 'split', arrangement === 'columns']
  const shows = (pane: LivePanelTab) => !isTabs || tab === pane
  const split = props.split ?? LIVE_SPLIT_DEFAULT
  const notesShare = isSplit ? split : isColumns ? 0.5 : 1
  const askShare = isTabs ? 1 : 1 - notesShare
  const paneProps = (pane: LivePanelTab) => ({
    id: `${id}-${pane}`,
    role: isTabs ? 'tabpanel' : 'region',
    'aria-label': t(pane === 'notes' ? 'livePanelNotes' : 'livePanelAsk'),
    hidden: !shows(pane),
    className: cn(COLUMN_CLASSES, 'flex-1', pane === 'notes' && '[container-type:size]'),
  })

  return (
    <Tabs
      ref={panel}
      value={tab}
      onValueChange={(value) => setTab(value as LivePanelTab)}
      className={cn('flex min-w-0 flex-1', !isColumns && ['flex-col', CARD_CLASSES])}
      style={isColumns ? { gap: LIVE_THREE_COLUMN_GAP_PX } : undefined}
    >
      <div
        className={cn(COLUMN_CLASSES, isColumns && CARD_CLASSES)}
        style={{ flex: shows('notes') ? `${notesShare} 1 0` : 'none' }}
      >
        <div className={BAR_CLASSES}>
          {isTabs ? (
            <TabsList aria-label={t('livePanelLabel')} className="me-auto shrink-0 pe-3">
              <TabsTrigger value="notes" aria-controls={`${id}-notes`}>
                {t('livePanelNotes')}
              </TabsTrigger>
              <TabsTrigger value="ask" aria-controls={`${id}-ask`}>
                {t('livePanelAsk')}
              </TabsTrigger>
            </TabsList>
          ) : (
            <h2 className="me-auto pe-3 font-label">{t('livePanelNotes')}</h2>
          )}
          <div hidden={!shows('notes')} className="flex min-w-0 items-center gap-1">
            {notesTools}
          </div>
          {!shows('notes') && <AskTextSizeButtons />}
          {canSplit && (
            <IconButton
              size="sm"
              label={t(isSplit ? 'livePanelShowTabs' : 'livePanelShowSplit')}
              onClick={() => onLayout({ mode: isSplit ? 'tabs' : 'split' })}
            >
              {isSplit ? <PanelTop /> : <Rows2 />}
            </IconButton>
          )}
        </div>
        <div {...paneProps('notes')}>
          {notes}
          {isTabs && <AskShortcut onClick={() => setOwnRequests(ownRequests + 1)} />}
        </div>
      </div>

      {isSplit && (
        <ResizeHandle
          label={t('livePanelSplit')}
          orientation="horizontal"
          value={split}
          min={LIVE_SPLIT_MIN}
          max={LIVE_SPLIT_MAX}
          step={LIVE_SPLIT_KEY_STEP}
          longStep={2 * LIVE_SPLIT_KEY_STEP}
          perPixel={() => 1 / (panel.current?.clientHeight || 1)}
          onChange={(next, isFinal) => onLayout({ split: clampLiveSplit(next) }, isFinal)}
        />
      )}

      <div
        hidden={!shows('ask')}
        className={cn(COLUMN_CLASSES, isColumns && CARD_CLASSES)}
        style={{ flex: `${askShare} 1 0` }}
      >
        {!isTabs && (
          <div className={cn(BAR_CLASSES, isSplit && 'h-7 pt-0')}>
            <h2 className="me-auto font-label">{t('livePanelAsk')}</h2>
            <AskTextSizeButtons />
          </div>
        )}
        <AskPane {...paneProps('ask')} focusRequest={request}>
          {ask}
        </AskPane>
      </div>
    </Tabs>
  )
}

/** Looks like the field that it leads to. A low panel needs the room for the notes. */
function AskShortcut({ onClick }: { onClick: () => void }) {
  const { t } = useT(liveWords)
  return (
    <button
      type="button"
      className="mx-3 mb-3 flex h-11 shrink-0 cursor-text items-center gap-2.5 rounded-row bg-fill px-3.5 text-tx2 transition hover:bg-fill2 [@container(height<24rem)]:hidden"
      onClick={onClick}
    >
      <Sparkles className="text-ai" />
      {t('livePanelAskHint')}
    </button>
  )
}
