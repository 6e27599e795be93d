import type { ClipRequest, SaveMediaProgress } from '@bridge/namespaces/clip'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { Seconds } from '@shared/time/durations'
import { useRef, useState } from 'react'
import { FormDialog } from '../FormDialog'
import { type ClipMode, type ClipRange, clipRangeProblem, defaultClipFileName } from './clip-range'
import { formatClipTime, parseClipTime } from './clip-time'
import { MediaProgress } from './MediaProgress'
import { newSaveJobId, SAVE_MEDIA_ERRORS } from './save-media-errors'
import { TimeRangeFields } from './TimeRangeFields'
import { mediaWords } from './words'

interface ClipMomentDialogProps {
  title: string
  /** What a trim has left of the recording, whose file stays whole. It ends at 0 while the length is not known. */
  kept: ClipRange
  range: ClipRange
  hasVideo: boolean
  /** Rejects when there is no such file. */
  resolveSource(mode: ClipMode): Promise<ClipRequest['source']>
  onClose(): void
}

export function ClipMomentDialog({ title, kept, range, hasVideo, resolveSource, onClose }: ClipMomentDialogProps) {
  const { t } = useT(mediaWords)
  const inKept = (time: Seconds) => Math.max(kept.startSec, Math.min(time, kept.endSec || Number.POSITIVE_INFINITY))
  const [from, setFrom] = useState(formatClipTime(inKept(range.startSec)))
  const [to, setTo] = useState(formatClipTime(inKept(range.endSec)))
  const [mode, setMode] = useState<ClipMode>(hasVideo ? 'video' : 'audio')
  const [error, setError] = useState<string | null>(null)
  const [progress, setProgress] = useState<Omit<SaveMediaProgress, 'jobId'> | null>(null)
  const job = useRef<string | null>(null)
  /** Also before the job has begun: the address of a recording in the cloud is asked for first. */
  const isCancelled = useRef(false)
  useSubscription(desktop.clip.onProgress, ({ jobId, ...now }) => {
    if (jobId === job.current) setProgress(now)
  })

  const read = (text: string) => {
    const typed = parseClipTime(text)
    return typed === null ? null : inKept(typed)
  }
  const startSec = read(from)
  const endSec = read(to)
  const problem = clipRangeProblem(startSec, endSec)

  const [save, isSaving] = useBusyAction(async () => {
    if (problem || startSec === null || endSec === null) return
    const extension = mode === 'video' ? 'mp4' : 'm4a'
    const { filePath } = await desktop.file.showSaveDialog({
      title: t('v2ClipSaveTitle'),
      defaultPath: defaultClipFileName(title, { startSec, endSec }, extension),
      filters: [{ name: t(mode === 'video' ? 'v2ClipFileTypeVideo' : 'v2ClipFileTypeAudio'), extensions: [extension] }],
    })
    if (!filePath) return
    const jobId = newSaveJobId()
    job.current = jobId
    isCancelled.current = false
    setError(null)
    setProgress({ phase: 'cut', percent: 0 })
    try {
      const source = await resolveSource(mode)
      if (isCancelled.current) return
      if (source.kind === 'remote') setProgress({ phase: 'download', percent: 0 })
      const reply = await desktop.clip.save({ jobId, source, startSec, endSec, mode, outputPath: filePath })
      if (reply.ok) {
        announceClip(filePath)
        onClose()
      } else if (reply.code !== 'cancelled') setError(t(SAVE_MEDIA_ERRORS[reply.code]))
    } catch (failure) {
      console.error('[Clip] save failed:', failure)
      if (!isCancelled.current) setError(t('v2ClipErrorNoSource'))
    } finally {
      job.current = null
      setProgress(null)
    }
  })

  function announceClip(path: string) {
    const show = () => void desktop.file.showItemInFolder(path).catch(logFailure('[Clip] the file was not shown:'))
    notify('success', t('v2ClipSaved'), { body: path, action: { label: t('v2ClipShowInFolder'), onClick: show } })
  }

  /** Closes the dialog, or ends the job that runs. */
  function cancel() {
    isCancelled.current = true
    if (!isSaving) onClose()
    else if (job.current) void desktop.clip.cancel(job.current).catch(logFailure('[Clip] not cancelled:'))
  }

  return (
    <FormDialog
      title={t('v2ClipTitle')}
      body={t('v2ClipBody')}
      error={error}
      action={t('v2ClipSave')}
      canSubmit={problem === null}
      isWorking={isSaving}
      onSubmit={() => void save()}
      onCancel={cancel}
    >
      <TimeRangeFields
        from={from}
        to={to}
        onFrom={setFrom}
        onTo={setTo}
        problem={problem && t(problem)}
        length={problem || startSec === null || endSec === null ? null : endSec - startSec}
        disabled={isSaving}
      />
      {hasVideo && (
        <SegmentedControl
          aria-label={t('v2ClipKind')}
          value={mode}
          onValueChange={setMode}
          disabled={isSaving}
          className="self-start"
        >
          <Segment value="video">{t('v2ClipVideo')}</Segment>
          <Segment value="audio">{t('v2ClipAudio')}</Segment>
        </SegmentedControl>
      )}
      {progress && (
        <MediaProgress
          label={t(progress.phase === 'cut' ? 'v2ClipCutting' : 'v2ClipDownloading')}
          percent={progress.percent}
        />
      )}
    </FormDialog>
  )
}
