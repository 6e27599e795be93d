import { getT } from '@renderer/lib/i18n'
import { speakerWords } from '@renderer/lib/transcript/words'
import { fullClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'

const NO_SPEAKER_MARK = '?'
/** `A`, and `A#2` on a further connection. */
const LIVE_LABEL = /^[A-Z](#\d+)?$/

/** "Speaker A" for the label `A`. A name stays as it is. */
export function formatSpeakerLabel(label: string | null | undefined): string {
  const text = label?.trim() ?? ''
  if (text && !LIVE_LABEL.test(text)) return text
  return getT(speakerWords).t('txDetailSpeakerLabel', { label: text || NO_SPEAKER_MARK })
}

/** The meeting's timer: "01:15", and from one hour on "1:02:03". */
export function formatDuration(time: Seconds): string {
  return fullClock(time)
}
