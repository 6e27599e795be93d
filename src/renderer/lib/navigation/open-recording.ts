import { copiesOf } from '@shared/recordings/copies'
import type { Seconds } from '@shared/time/durations'
import type { NavigateFunction, NavigateOptions } from 'react-router'

/** Navigation state that the reader consumes once when it opens. */
export interface ReaderParams {
  /** The list it was opened from, for Next, Previous and the way back. */
  readerList?: { items: { id: string }[]; backTo: string; label?: string | null }
  askQuestion?: string
  /** In seconds. */
  startTime?: number
}

/** The reader's address for a cloud id or a local id of either form, and for a moment of the recording. */
export function recordingHref(id: string, time?: Seconds): string {
  const { onlyHere } = copiesOf({ id })
  const path = onlyHere ? `/transcript/local/${encodeURIComponent(onlyHere)}` : `/transcripts/${encodeURIComponent(id)}`
  return time === undefined ? path : `${path}?t=${time}`
}

/** The editor of a screen recording that has ended. */
export function screenEditorHref(sessionId: string): string {
  return `/screen-editor/${encodeURIComponent(sessionId)}`
}

/** How every list opens the reader. */
export function openRecording(
  navigate: NavigateFunction,
  id: string,
  params?: ReaderParams,
  options?: Pick<NavigateOptions, 'replace'>,
): void {
  void navigate(recordingHref(id), { ...options, state: params })
}
