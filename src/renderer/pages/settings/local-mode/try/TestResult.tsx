/*
 * Draws the result of the test that was started last, with the cloud's text beside it when that
 * test was the sample. The store keeps one status for each way of testing and the name of the one
 * to show; `tryViewOf` reduces that status to a small view, and `Outcome` chooses what to draw by
 * the view's kind. The cloud's text comes from a separate query, so it can arrive before or after
 * the test ends. The only action that starts here is cancelling the shown test.
 */
import type { SampleReference } from '@bridge/namespaces/offline/hub'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useQuery } from '@tanstack/react-query'
import { Cloud, Laptop } from 'lucide-react'
import { cancelTest, type TestStatus, useOfflineTranscribeStore } from './slots'
import { tryWords } from './words'

/**
 * The values are the keys that the `localTryRanOn` text selects on. 'vulkan' gives 'gpu' and so
 * "This computer, graphics card"; a backend that is not in the table falls to the plain "This
 * computer".
 */
const PART_OF_BACKEND: Partial<Record<string, string>> = { cpu: 'cpu', cuda: 'gpu', vulkan: 'gpu', metal: 'gpu' }

const HEADING_CLASSES = 'mb-2 flex flex-wrap items-center gap-x-2 font-label text-small text-tx2'

/** What this computer made of the last test, beside what the cloud made of the sample. */
export function TestResult({ isRecording }: { isRecording: boolean }) {
  const { t } = useT(tryWords)
  // After `shown` and `recordedSeconds` are taken out, the rest holds the statuses by slot name,
  // which is why `slots[shown]` works below.
  const { shown, recordedSeconds, ...slots } = useOfflineTranscribeStore()
  const backend = useDesktopSetting('whisper_backend_active') ?? ''
  const queryFn = () => desktop.offline.hub.getSampleCloudReference()
  // Null while the query loads and after it fails, so a missing reference never disturbs the local
  // result.
  const reference = useQuery({ queryKey: ['sample-cloud-reference'], queryFn, retry: false }).data?.reference ?? null
  // The sample's length is known only through the cloud's reference. The length of a picked file
  // is not known here, so its timing reads "Took 4 s" unless the run was cut.
  const lengths = { test: reference?.lengthSeconds ?? null, record: recordedSeconds, pickFile: null }
  const view = tryViewOf(slots[shown], lengths[shown])
  // The columns stand side by side only for a finished sample, because the reference belongs to no
  // other clip.
  const compared = view.kind === 'ok' && shown === 'test' ? reference : null

  return (
    <div className={cn('grid gap-3', compared && 'grid-cols-[repeat(auto-fit,minmax(15rem,1fr))]')}>
      <div data-local-try-result={view.kind} className="min-h-32 rounded-row bg-muted p-4">
        <h3 className={HEADING_CLASSES}>
          <Laptop />
          <span data-local-try-ran-on>
            {t('localTryRanOn', { part: (view.kind === 'ok' && PART_OF_BACKEND[backend]) || '' })}
          </span>
          {view.kind === 'ok' && <Timing data-local-try-timing took={view.tookSeconds} length={view.lengthSeconds} />}
        </h3>
        <div aria-live="polite">
          {isRecording ? (
            <p className="text-tx2">{t('localTryListening')}</p>
          ) : (
            <Outcome view={view} onCancel={() => cancelTest(shown)} />
          )}
        </div>
      </div>
      <CloudColumn reference={compared} />
    </div>
  )
}

/**
 * A finished run whose text is only whitespace gets a message instead of an empty paragraph. When
 * `cut` is set, `lengthSeconds` holds the point where the run was cut, so the zero is there for
 * the type alone.
 */
function Outcome({ view, onCancel }: { view: TryView; onCancel(): void }) {
  const { t } = useT(tryWords)
  switch (view.kind) {
    case 'empty':
      return <p className="text-tx3">{t('localTryEmpty')}</p>
    case 'error':
      return <p className="wrap-anywhere text-bad">{view.message}</p>
    case 'busy':
      return <Progress {...view} onCancel={onCancel} />
    case 'ok':
      return (
        <>
          {view.text.trim() ? <Words text={view.text} /> : <p className="text-tx2">{t('localTryNoWords')}</p>}
          {view.cut && (
            <p data-local-try-cut className="mt-2 text-small text-tx3">
              {t('localTryCut', { length: Math.round(view.lengthSeconds ?? 0) })}
            </p>
          )}
        </>
      )
  }
}

/**
 * A place in the queue goes before a percentage: with `queued` at 2 the line tells of two other
 * jobs, and the running text shows only when `queued` is null.
 */
function Progress({ percent, queued, onCancel }: Extract<TryView, { kind: 'busy' }> & { onCancel(): void }) {
  const { t } = useT(tryWords)
  const common = useT(commonWords)
  const running = percent === null ? t('localTryRunning') : t('localTryRunningPercent', { percent })
  return (
    <>
      <div className="mb-2 flex items-center justify-between gap-3 text-tx2 tabular-nums">
        {queued === null ? running : t('localTryQueued', { count: queued })}
        <Button size="sm" variant="ghost" onClick={onCancel}>
          {common.t('cancel')}
        </Button>
      </div>
      <ProgressBar label={t('localTryRunning')} value={percent} />
    </>
  )
}

function CloudColumn({ reference }: { reference: SampleReference | null }) {
  const { t } = useT(tryWords)
  if (!reference) {
    return (
      <p data-local-try-cloud="about" className="flex flex-wrap items-center gap-x-2 px-4 text-small text-tx3">
        <Cloud />
        <span className="font-label text-tx2">{t('localTryCloud')}</span>
        {t('localTryCloudAbout')}
      </p>
    )
  }
  return (
    <div data-local-try-cloud="sample" className="rounded-row bg-muted p-4">
      <h3 className={HEADING_CLASSES}>
        <Cloud />
        {t('localTryCloud')}
        <Timing data-local-try-cloud-timing took={reference.tookSeconds} length={reference.lengthSeconds} />
      </h3>
      <Words text={reference.text} />
      <p className="mt-2 text-small text-tx3">{t('localTryCloudSample')}</p>
    </div>
  )
}

/**
 * `marks` collects the `data-` attributes of the caller and puts them on the span; TypeScript lets
 * hyphenated attributes through undeclared.
 */
function Timing({ took, length, ...marks }: { took: number; length: number | null }) {
  const { t } = useT(tryWords)
  return (
    <span {...marks} className="ms-auto font-text tabular-nums">
      {length === null ? t('localTryTook', { took }) : t('localTryTiming', { took, length: Math.round(length) })}
    </span>
  )
}

/**
 * The transcript's language can differ from that of the interface, so `dir="auto"` takes the
 * direction from the text itself. `whitespace-pre-line` keeps its line breaks.
 */
function Words({ text }: { text: string }) {
  return (
    <p dir="auto" className="wrap-anywhere select-text whitespace-pre-line text-read">
      {text}
    </p>
  )
}

/**
 * What the drawing needs of a `TestStatus`, without job ids. Null stands for a figure that is not
 * known.
 */
type TryView =
  | { kind: 'empty' }
  | { kind: 'busy'; percent: number | null; queued: number | null }
  | { kind: 'ok'; text: string; tookSeconds: number; lengthSeconds: number | null; cut: boolean }
  | { kind: 'error'; message: string }

/** `clipSeconds` is the length of the clip, where the page knows it. */
function tryViewOf(status: TestStatus, clipSeconds: number | null): TryView {
  switch (status.kind) {
    case 'idle':
    case 'picking':
      return { kind: 'empty' }
    case 'queued':
      return { kind: 'busy', percent: null, queued: status.position }
    case 'running':
      // Compared with undefined, not tested for truth, so that 0 percent stays a figure. 42.6
      // becomes 43.
      return { kind: 'busy', percent: status.percent === undefined ? null : Math.round(status.percent), queued: null }
    case 'cancelling':
      return { kind: 'busy', percent: null, queued: null }
    case 'err':
      return { kind: 'error', message: status.error }
    case 'ok':
      // Seconds round up, so 1200 ms reads as 2 s. A cut run counts with the part that was written
      // down: cut at 60 s, a 90 s clip gives a length of 60.
      return {
        kind: 'ok',
        text: status.text,
        tookSeconds: Math.ceil(status.elapsedMs / 1000),
        lengthSeconds: status.truncatedAtSeconds ?? clipSeconds,
        cut: status.truncatedAtSeconds !== undefined,
      }
  }
}
