/*
 * Lists the jobs that run or wait on this computer, with their remaining time, their progress and,
 * where allowed, a button to cancel. One clock in the list supplies the time to each row, which
 * derives its estimate and bar from it. Opening and cancelling are passed up, so a row holds no
 * state.
 */
import type { LocalWorkJob } from '@bridge/namespaces/offline/local-work'
import { IconButton } from '@renderer/components/ui/IconButton'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import type { LocalWork } from '@renderer/lib/local-mode/use-local-work'
import { useNow } from '@renderer/lib/use-now'
import { SECOND } from '@shared/time/durations'
import { AudioLines, Clock, Sparkles, X } from 'lucide-react'
import { statusWords } from '../words'
import { localWorkEstimate, localWorkProgress } from './local-work-time'

interface LocalWorkListProps {
  work: LocalWork
  onOpen(job: LocalWorkJob): void
}

export function LocalWorkList({ work, onOpen }: LocalWorkListProps) {
  const { t } = useT(statusWords)
  // Read once here rather than in each row, so that all rows are computed for the same moment and
  // change together.
  const now = useNow(SECOND)

  return (
    <>
      <ul>
        {work.snapshot.jobs.map((job) => (
          <JobRow
            key={job.id}
            job={job}
            now={now}
            isCancelling={work.cancelling.includes(job.id)}
            onCancel={() => work.cancel(job)}
            onOpen={() => onOpen(job)}
          />
        ))}
      </ul>
      {work.snapshot.waitingForMeeting && (
        <p className="px-3 pb-2 text-small text-tx2">{t('localWorkWaitingForMeeting')}</p>
      )}
    </>
  )
}

interface JobRowProps {
  job: LocalWorkJob
  now: number
  /**
   * True once cancelling was asked for while the job is still listed; it disables the button
   * against a second request.
   */
  isCancelling: boolean
  onCancel(): void
  onOpen(): void
}

function JobRow({ job, now, isCancelling, onCancel, onOpen }: JobRowProps) {
  const { t } = useT(statusWords)
  const task = t('localWorkTask', { task: job.task })
  // A job without a subject goes by its task alone, and that name also labels its progress bar and
  // its cancel button.
  const name = job.subject ? t('localWorkJobName', { task, subject: job.subject }) : task
  const openLabel = t('localWorkOpenRecording', { name: job.subject ?? name })
  // Null leaves the bar out, while 0 still draws an empty one.
  const progress = localWorkProgress(job, now)
  const RunningIcon = job.kind === 'ai' ? Sparkles : AudioLines
  // The kind of work shows only while the job runs; in any other state the row has a clock.
  const Icon = job.state === 'running' ? RunningIcon : Clock

  function timeText() {
    const estimate = localWorkEstimate(job, now)
    // Without an estimate the row still tells whether the job runs or waits. With one, it says
    // "almost done" or gives the minutes, so an estimate of 3 minutes passes `minutes: 3` to the
    // text.
    if (!estimate) return t(job.state === 'running' ? 'localWorkRunning' : 'localWorkWaiting')
    return estimate.kind === 'almost'
      ? t('localWorkAlmostDone')
      : t('localWorkMinutesLeft', { minutes: estimate.minutes })
  }

  return (
    <li className="grid grid-cols-[18px_minmax(0,1fr)_28px] items-start gap-x-3 py-2.5 ps-3 pe-2">
      <Icon className="mt-0.5 text-tx2" />
      <div>
        {job.recordingId ? (
          <button
            type="button"
            aria-label={openLabel}
            title={openLabel}
            onClick={onOpen}
            className="flex max-w-full rounded-mark font-label underline-offset-3 hover:underline"
          >
            <bdi className="truncate">{name}</bdi>
          </button>
        ) : (
          <p className="flex font-label">
            <bdi className="truncate">{name}</bdi>
          </p>
        )}
        <p className="text-small text-tx2">{timeText()}</p>
        {progress !== null && <ProgressBar value={progress} label={name} className="mt-2" />}
      </div>
      {job.cancellable && (
        <IconButton
          size="sm"
          label={t('localWorkCancel')}
          aria-label={t('localWorkCancelJob', { name })}
          disabled={isCancelling}
          onClick={onCancel}
          className="-mt-1"
        >
          <X className="size-3.5" />
        </IconButton>
      )}
    </li>
  )
}
