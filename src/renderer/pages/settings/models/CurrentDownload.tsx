/*
 * Shows the one download that is under way, with its amount, the time left and a button to cancel.
 * The engine and model stores supply the bytes, `Download` turns them into a percentage, and
 * `useRemainder` collects those percentages over time for the estimate. The samples live in the
 * component, so they start afresh when it is mounted again.
 */
import { Button } from '@renderer/components/ui/Button'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { useEngineStore } from '@renderer/lib/local-mode/engine'
import { cancelDownloads, useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { estimateTranscriptionEta, type ProgressSample } from '@renderer/lib/progress/estimate'
import { formatNoProgress, formatTimeRemaining, joinLine } from '@renderer/lib/progress/progress-line'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { useNow } from '@renderer/lib/use-now'
import { isDownloadUnderWay } from '@shared/models/model-state'
import { SECOND } from '@shared/time/durations'
import { useState } from 'react'
import { type LocalModelCatalog, listedOptions } from './catalog'
import { useOptionName } from './use-option-name'
import { modelWords } from './words'

/**
 * With at most one sample a second, this covers about four minutes of steady progress.
 */
const MAX_SAMPLES = 240

/** The engine or the model that is being fetched now. Draws nothing while there is none. */
export function CurrentDownload({ catalog }: { catalog: LocalModelCatalog }) {
  const { t } = useT(modelWords)
  const nameOf = useOptionName()
  const engine = useEngineStore(({ installing }) => installing)
  const { states, progress } = useModelStatesStore()
  // The engine goes first: while it is being installed, a model that downloads at the same time is
  // not shown.
  if (engine) {
    const { phase, receivedBytes, totalBytes } = engine
    return (
      <Download
        title={t('localGettingEngine')}
        bytes={receivedBytes}
        total={totalBytes}
        isChecking={phase !== 'downloading'}
      />
    )
  }

  const option = listedOptions(catalog).find(({ status }) => status === 'downloading')
  if (!option) return null
  // An option can consist of several models. Live progress goes before the stored state: 30 bytes
  // live for one and 20 stored for another make 50.
  const bytes = option.modelIds.reduce(
    (sum, id) => sum + (progress[id]?.downloadedBytes ?? states[id]?.downloaded_bytes ?? 0),
    0,
  )
  const title = t('localGetting', { name: nameOf(option) })
  // The key makes a new `Download` for each option, so the samples of one model do not spoil the
  // estimate of the next.
  return (
    <Download
      key={option.id}
      title={title}
      bytes={bytes}
      total={option.sizeBytes}
      isChecking={bytes >= option.sizeBytes}
    />
  )
}

interface DownloadProps {
  title: string
  bytes: number
  total: number
  isChecking: boolean
}

function Download({ title, bytes, total, isChecking }: DownloadProps) {
  const { t } = useT(modelWords)
  // 50 of 200 bytes gives 25. Null before the first byte, without a total and while checking,
  // which also keeps such moments out of the samples.
  const percent = bytes > 0 && total > 0 && !isChecking ? (100 * bytes) / total : null
  const remainder = useRemainder(percent)
  const amount =
    percent !== null && t('localGettingOf', { done: formatModelSize(bytes), total: formatModelSize(total) })
  return (
    <div data-local-download>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <div className="min-w-0 flex-1 basis-56">
          <p className="font-label">{title}</p>
          <p className="text-small text-tx2 tabular-nums">
            {isChecking ? t('localChecking') : joinLine(amount, remainder, t('localGettingNote'))}
          </p>
        </div>
        <CancelButton />
      </div>
      <ProgressBar tone="accent" label={title} value={percent} className="mt-3 h-1.5" />
    </div>
  )
}

/** Ends the running download and those that wait. The engine's installation cannot be cancelled. */
function CancelButton() {
  const { t } = useT(modelWords)
  const { states, queue, active } = useModelStatesStore()
  // Without an active id, the first model whose state counts as under way is taken.
  const running = active ?? Object.values(states).find(({ state }) => isDownloadUnderWay(state))?.model_id
  if (!running) return null
  // The running download is not in the count of the queue: two waiting and one running make 3.
  return (
    <Button size="sm" onClick={() => cancelDownloads([...queue, running])}>
      {t('localCancelAll', { count: queue.length + 1 })}
    </Button>
  )
}

/** The time that is left, once there is evidence for one. */
function useRemainder(percent: number | null): string | null {
  const now = useNow(SECOND)
  const [samples, setSamples] = useState<ProgressSample[]>([])
  const last = samples.at(-1)
  // One sample a second, and not in an effect: React takes a burst of progress with an update each for an endless loop.
  if (percent !== null && last?.at !== now && last?.percent !== percent) {
    // Sets state while rendering, which React answers by rendering again at once. The new sample
    // then carries the current `now`, so the condition is false and the loop ends. An unchanged
    // percentage adds nothing.
    setSamples([...samples.slice(-MAX_SAMPLES), { at: now, percent }])
  }
  const eta = estimateTranscriptionEta(samples, now)
  if (eta.kind === 'stalled') return formatNoProgress(eta.sinceMs)
  return eta.kind === 'estimate' ? formatTimeRemaining(eta.remainingMs) : null
}
