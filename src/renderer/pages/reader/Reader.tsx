import { AskBar } from '@renderer/components/reader/frame/AskBar'
import { MoreMenu } from '@renderer/components/reader/frame/MoreMenu'
import { ReaderKeptChip } from '@renderer/components/reader/frame/ReaderKeptChip'
import { ReaderTopRow } from '@renderer/components/reader/frame/ReaderTopRow'
import { readerFrameWords } from '@renderer/components/reader/frame/words'
import { SavedFact } from '@renderer/components/reader/processing/AfterStopReaderStrip'
import { Badge } from '@renderer/components/ui/Badge'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { formatDate, formatDurationSec } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { ReaderPageContext, type ReaderTab } from '@renderer/lib/reader/page'
import { HeaderActions, Notices, Player, SideColumn, useMoreMenu, useTabs } from './parts'
import { useReader } from './use-reader'
import { useReaderList } from './use-reader-list'

/** One recording, open. Give it the recording's id as its `key`. */
export function Reader({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerFrameWords)
  const { way, neighbours, leave, openNeighbour } = useReaderList(recording.id)
  const { page, tab } = useReader(recording, leave)

  return (
    <ReaderPageContext value={page}>
      <Tabs
        value={tab}
        onValueChange={(value) => page.openTab(value as ReaderTab)}
        className="@container/reader flex min-h-0 flex-1 flex-col"
        data-reader-kept={recording.kept}
      >
        <header className="flex flex-col gap-2 border-line border-b px-gutter pt-4">
          <ReaderTopRow way={way} neighbours={neighbours} onBack={leave} onOpen={openNeighbour}>
            <HeaderActions recording={recording} />
            <More recording={recording} />
          </ReaderTopRow>
          <Title recording={recording} />
          <Notices recording={recording} />
          <TabStrip recording={recording} />
        </header>
        <div className="@container-size min-h-0 flex-1 overflow-y-auto px-gutter" data-reader-transcript-scroll>
          <div className="grid @min-[62.5rem]/reader:grid-cols-[minmax(0,57.5rem)_18.75rem] @min-[93.75rem]/reader:grid-cols-[minmax(0,57.5rem)_22.5rem] grid-cols-1 gap-x-12">
            <Panels recording={recording} />
            <aside
              aria-label={t('readerSide')}
              className="@min-[62.5rem]/reader:sticky top-0 flex @min-[62.5rem]/reader:max-h-[100cqh] flex-col gap-7 self-start @min-[62.5rem]/reader:overflow-y-auto @min-[62.5rem]/reader:pt-6 pb-8"
            >
              <SideColumn recording={recording} />
            </aside>
          </div>
        </div>
        <footer className="relative px-4 pb-4">
          <div className="flex items-center gap-4 rounded-card bg-card p-3 shadow-pop">
            <Player recording={recording} />
            <AskBar />
          </div>
        </footer>
      </Tabs>
    </ReaderPageContext>
  )
}

interface Part {
  recording: OpenRecording
}

function Title({ recording: { title, detail, duration, kept } }: Part) {
  const { locale } = useT(readerFrameWords)
  return (
    <div className="flex flex-col gap-1">
      <h1 tabIndex={-1} className="wrap-anywhere font-strong text-title outline-none">
        <bdi>{title}</bdi>
      </h1>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-tx2">
        <span>{formatDate(detail.createdAt, 'full', locale)}</span>
        {duration > 0 && <span className="tabular-nums">{formatDurationSec(duration)}</span>}
        <ReaderKeptChip kept={kept} />
        <SavedFact detail={detail} />
      </div>
    </div>
  )
}

function More({ recording }: Part) {
  return <MoreMenu parts={useMoreMenu(recording)} />
}

function TabStrip({ recording }: Part) {
  const { t } = useT(readerFrameWords)
  return (
    <TabsList aria-label={t('readerTabs')}>
      {useTabs(recording).map(({ tab, label, count, mark }) => (
        <TabsTrigger key={tab} value={tab} data-reader-tab={tab}>
          {t(label)}
          {mark}
          {Boolean(count) && <Badge variant="secondary">{count}</Badge>}
        </TabsTrigger>
      ))}
    </TabsList>
  )
}

function Panels({ recording }: Part) {
  return useTabs(recording).map(({ tab, Panel }) => (
    <TabsContent key={tab} value={tab} className="min-w-0 pt-6 pb-8 outline-none">
      <Panel recording={recording} />
    </TabsContent>
  ))
}
