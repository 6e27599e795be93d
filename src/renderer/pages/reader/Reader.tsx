import { ErrorBoundary } from '@renderer/components/page/ErrorBoundary'
import { keepToastsAbove } from '@renderer/components/page/keep-toasts-above'
import { useFocusOnArrival } from '@renderer/components/page/use-focus-after'
import { AskBar } from '@renderer/components/reader/frame/AskBar'
import { SideColumnJump } from '@renderer/components/reader/frame/SideColumnJump'
import { readerFrameWords } from '@renderer/components/reader/frame/words'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { ReaderPageContext, type ReaderTab } from '@renderer/lib/reader/page'
import { useSummaryArrival } from '@renderer/lib/reader/use-summary-arrival'
import { Sparkles } from 'lucide-react'
import { useRef, useState } from 'react'
import { Notices, Player, SideColumn, type TabPart, TranscriptFindReplace, useTabs } from './parts'
import { ReaderHeader } from './ReaderHeader'
import { useReader } from './use-reader'
import { useReaderList } from './use-reader-list'

/** One recording, open. Give it the recording's id as its `key`. */
export function Reader({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerFrameWords)
  const place = useReaderList(recording.id)
  const { page, tab: wanted, chooseTab } = useReader(recording, place.leave)
  const tabs = useTabs(recording)
  // A link may name a tab that this recording does not have.
  const tab = tabs.some((part) => part.tab === wanted) ? wanted : 'transcript'
  useFocusOnArrival()
  const scroller = useRef<HTMLDivElement>(null)
  const sideColumn = useRef<HTMLElement>(null)
  const hasArrived = useSummaryArrival(Boolean(recording.detail.summaryMarkdown?.trim()), tab)

  return (
    <ReaderPageContext value={page}>
      <Tabs
        value={tab}
        onValueChange={(value) => chooseTab(value as ReaderTab)}
        className="@container/reader flex low:min-h-120 min-h-0 flex-1 flex-col"
        data-reader-kept={recording.kept}
      >
        <header className="flex flex-col gap-2 border-line border-b px-gutter pt-4">
          <ReaderHeader recording={recording} place={place} />
          <Notices recording={recording} />
          <div className="flex items-center justify-between gap-3">
            <TabsList aria-label={t('readerTabs')} className="@max-2xl/reader:gap-x-4">
              {tabs.map(({ tab, label, icon, count = 0, countLabel, mark }) => (
                <TabsTrigger key={tab} value={tab} data-reader-tab={tab}>
                  {tab === 'summary' && hasArrived && <ArrivalSparkle />}
                  {icon}
                  {t(label)}
                  {mark}
                  {count > 0 && (
                    <Badge variant="secondary" aria-hidden>
                      {count}
                    </Badge>
                  )}
                  {count > 0 && countLabel && <span className="sr-only">{t(countLabel, { count })}</span>}
                </TabsTrigger>
              ))}
            </TabsList>
            <SideColumnJump scroller={scroller} column={sideColumn} />
          </div>
        </header>
        <TranscriptFindReplace recording={recording} />
        <div
          ref={scroller}
          className="@container-size min-h-0 flex-1 overflow-y-auto px-gutter [scrollbar-gutter:stable]"
          data-reader-transcript-scroll
        >
          <div className="grid @min-[62.5rem]/reader:grid-cols-[minmax(0,57.5rem)_18.75rem] @min-[93.75rem]/reader:grid-cols-[minmax(0,57.5rem)_22.5rem] grid-cols-1 gap-x-12">
            {tabs.map((part) => (
              <TabPanel key={part.tab} part={part} isOpen={part.tab === tab} recording={recording} />
            ))}
            <aside
              ref={sideColumn}
              tabIndex={-1}
              aria-label={t('readerSide')}
              className="not-hover:[&::-webkit-scrollbar-thumb]:bg-transparent scroll-mt-6 outline-none @min-[62.5rem]/reader:sticky top-0 flex @min-[62.5rem]/reader:max-h-[100cqh] flex-col gap-7 self-start @min-[62.5rem]/reader:overflow-y-auto overflow-x-hidden @min-[62.5rem]/reader:pt-6 pb-8 -mx-3 px-3"
            >
              <ErrorBoundary>
                <SideColumn recording={recording} />
              </ErrorBoundary>
            </aside>
          </div>
        </div>
        <footer ref={keepToastsAbove} className="relative px-4 pb-4">
          {/* A mask on the text would do the same, and make every frame of scrolling three times as long. */}
          <div className="pointer-events-none absolute inset-x-0 bottom-full h-6 bg-linear-to-t from-bg to-transparent" />
          <div className="flex min-h-17 items-center gap-4 rounded-card bg-card p-3 shadow-pop">
            <Player recording={recording} />
            <AskBar isChatOpen={tab === 'chat'} />
          </div>
        </footer>
      </Tabs>
    </ReaderPageContext>
  )
}

function TabPanel({ part, isOpen, recording }: { part: TabPart; isOpen: boolean; recording: OpenRecording }) {
  const { tab, Panel, keepsRunning = false } = part
  const [wasOpened, setOpened] = useState(isOpen)
  if (isOpen && !wasOpened) setOpened(true)
  return (
    <TabsContent
      value={tab}
      forceMount={keepsRunning && wasOpened ? true : undefined}
      className="min-w-0 pt-6 pb-8 outline-none data-[state=inactive]:hidden"
    >
      <ErrorBoundary fallback={(retry) => <PanelFailed onRetry={retry} />}>
        <Panel recording={recording} />
      </ErrorBoundary>
    </TabsContent>
  )
}

/** A summary that came while the person was reading something else. */
function ArrivalSparkle() {
  const { t } = useT(readerFrameWords)
  return <Sparkles role="img" aria-label={t('readerSummaryArrived')} className="size-3.5 animate-pulse text-aitx" />
}

/** The other tabs still work. */
function PanelFailed({ onRetry }: { onRetry(): void }) {
  const { t } = useT(readerFrameWords)
  return (
    <EmptyState
      role="alert"
      title={t('readerPartFailed')}
      description={t('readerPartFailedBody')}
      action={<Button onClick={onRetry}>{t('pageFailedRetry')}</Button>}
    />
  )
}
