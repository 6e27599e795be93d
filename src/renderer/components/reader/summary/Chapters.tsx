import { Button } from '@renderer/components/ui/Button'
import { formatDurationSec } from '@renderer/lib/dates'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useLocalChaptersStore } from '@renderer/lib/local-mode/local-runs'
import { useReaderPage } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import type { Chapter } from '@shared/recordings/transcript'
import { Working } from '../Working'
import { readerWords } from '../words'

/** The list beside the words. Without a language model it says nothing: the summary's place already does. */
export function Chapters({ stagingId, chapters }: { stagingId: StagingId; chapters: Chapter[] }) {
  const { t } = useT(readerWords)
  const common = useT(commonWords)
  const { showMoment } = useReaderPage()
  const run = useLocalChaptersStore(({ runs }) => runs[stagingId])
  const hasFailed = run?.state === 'failed' && run.code !== 'NO_MODEL'
  if (chapters.length === 0 && run?.state !== 'running' && !hasFailed) return null

  return (
    <nav aria-label={t('readerChapters')} className="flex flex-col gap-2">
      <h2 className="font-strong">{t('readerChapters')}</h2>
      {run?.state === 'running' && <Working>{t('readerChaptersWriting')}</Working>}
      {hasFailed && (
        <div role="alert" className="flex flex-col items-start gap-2 text-tx2">
          {t('readerChaptersFailed')}
          <Button size="sm" onClick={() => writeChapters(stagingId)}>
            {common.t('tryAgain')}
          </Button>
        </div>
      )}
      <ol className="-mx-1.5">
        {chapters.map(({ start, headline }) => (
          <li key={start}>
            <button
              type="button"
              className="flex w-full items-baseline rounded-chip p-1.5 text-start text-tx2 hover:bg-hover hover:text-tx"
              onClick={() => showMoment(start)}
            >
              <time className="w-15 shrink-0 text-small text-tx3 tabular-nums">{formatDurationSec(start)}</time>
              <bdi className="wrap-anywhere min-w-0">{headline}</bdi>
            </button>
          </li>
        ))}
      </ol>
    </nav>
  )
}

async function writeChapters(stagingId: StagingId): Promise<void> {
  const { markStart, markComplete } = useLocalChaptersStore.getState()
  markStart(stagingId)
  markComplete(stagingId, await desktop.offline.chapters.generate(stagingId).catch(() => ({ ok: false })))
}
