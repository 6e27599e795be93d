/*
 * Asks which part of a recording is to stay and hands it to `onTrim`; the caller does the work and
 * reports back through `working`, `percent` and `error`. The two typed texts are the state. Each
 * render parses them to seconds, checks them and builds the range that the bars, the shown length
 * and the submit share.
 */
import { HIGHEST_BAR, waveformHeights } from '@renderer/components/playback/waveform-heights'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { useState } from 'react'
import { FormDialog } from '../../FormDialog'
import type { ClipRange } from '../clip-range'
import { formatClipTime, parseClipTime } from '../clip-time'
import { MediaProgress } from '../MediaProgress'
import { TimeRangeFields } from '../TimeRangeFields'
import { mediaWords } from '../words'
import { silenceMinutes, trimPrefill, trimRangeProblem } from './trim-range'
import { trimWords } from './words'

export interface TrimDialogData {
  durationSec: Seconds
  lastSpeechSec: Seconds | null
  hasVideo: boolean
  /** What an earlier trim in the cloud has left. */
  current?: ClipRange | null
}

interface TrimRecordingDialogProps {
  /** Null keeps it closed. */
  data: TrimDialogData | null
  /** Names the recording in the drawing of it. */
  seed: string
  silences: TimeSpan[]
  onClose(): void
  onTrim(range: ClipRange): void
  working: boolean
  /** Null while nobody knows. */
  percent: number | null
  error: string | null
  /** In place of what a trim on this computer does. */
  body?: string
}

export function TrimRecordingDialog({ data, ...props }: TrimRecordingDialogProps) {
  // The form exists only while there is data, so closing drops the typed times and the next
  // opening starts from a new prefill.
  return data && <TrimForm data={data} {...props} />
}

function TrimForm({
  data,
  seed,
  silences,
  onClose,
  onTrim,
  working,
  percent,
  error,
  body,
}: TrimRecordingDialogProps & { data: TrimDialogData }) {
  const { t } = useT(trimWords)
  const media = useT(mediaWords)
  const { durationSec, lastSpeechSec, hasVideo, current } = data
  // Computed on the first render alone, so later data can't overwrite what was typed. With 600 s
  // and the last word at 300 s it offers 0 to 305 and tells of 5 silent minutes.
  const [prefill] = useState(() => trimPrefill(durationSec, lastSpeechSec, current))
  const [from, setFrom] = useState(formatClipTime(prefill.startSec))
  const [to, setTo] = useState(formatClipTime(prefill.endSec))
  const [startSec, endSec] = [parseClipTime(from), parseClipTime(to)]
  // The check lets the end pass the duration by 0.1 s, because shown times are rounded. A
  // recording of 599.96 s may thus read as 600, which is why the submit caps the end at
  // `durationSec`.
  const problem = trimRangeProblem(startSec, endSec, durationSec)
  // Does not depend on `problem`: a range past the end is still drawn and measured, and
  // `canSubmit` refuses it. Unreadable or reversed times give null, which leaves the bars light.
  const range = startSec !== null && endSec !== null && endSec > startSec ? { startSec, endSec } : null

  function explain(): string | null {
    if (!problem) return null
    if (problem === 'v2TrimBeyondEnd') return t(problem, { end: formatClipTime(durationSec) })
    // The other keys belong to `mediaWords`. The cast only satisfies the type; the actual key is
    // looked up.
    return problem === 'v2TrimWhole' ? t(problem) : media.t(problem as 'v2ClipTimeInvalid')
  }

  return (
    <FormDialog
      title={t('v2TrimTitle')}
      body={body ?? t(hasVideo ? 'v2TrimBodyVideo' : 'v2TrimBody')}
      error={error}
      action={t('v2Trim')}
      canSubmit={problem === null && range !== null}
      isWorking={working}
      isLocked={working}
      onSubmit={() => range && onTrim({ ...range, endSec: Math.min(range.endSec, durationSec) })}
      onCancel={onClose}
    >
      <KeptPart seed={seed} duration={durationSec} kept={range} silences={silences} />
      <TimeRangeFields
        from={from}
        to={to}
        onFrom={setFrom}
        onTo={setTo}
        problem={explain()}
        isWrong={problem !== 'v2TrimWhole'}
        length={range && range.endSec - range.startSec}
        disabled={working}
      />
      {prefill.silenceSec !== null && (
        <p className="text-tx2">{t('v2TrimSilence', { minutes: silenceMinutes(prefill.silenceSec) })}</p>
      )}
      {working && <MediaProgress label={t('v2TrimWorking')} percent={percent} />}
    </FormDialog>
  )
}

const BARS = 64
const SILENT_HEIGHT = 3

interface KeptPartProps {
  /** Of the player's bars, which these resemble. */
  seed: string
  duration: Seconds
  kept: ClipRange | null
  silences: TimeSpan[]
}

/** The recording as bars: what stays is dark, and where nobody speaks they are low. */
function KeptPart({ seed, duration, kept, silences }: KeptPartProps) {
  return (
    <div aria-hidden className="flex items-center justify-between" style={{ height: HIGHEST_BAR }}>
      {waveformHeights(seed, BARS).map((height, index) => {
        // The middle of the bar's share of time: with 640 s, the first bar stands for 5 s and the
        // last for 635 s. A silence that lies between two middles lowers no bar.
        const time = (duration * (index + 0.5)) / BARS
        const isKept = kept !== null && time >= kept.startSec && time <= kept.endSec
        const isSilent = silences.some(({ start, end }) => time >= start && time <= end)
        return (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: the bars stay where they are
            key={index}
            className={cn('w-0.75 rounded-round transition-colors', isKept ? 'bg-tx2' : 'bg-line2')}
            style={{ height: isSilent ? SILENT_HEIGHT : height }}
          />
        )
      })}
    </div>
  )
}
