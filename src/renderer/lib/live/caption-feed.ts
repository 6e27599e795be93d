/** Sends the words of each live recording to the captions window. It can never disturb a recording. */

import { desktop } from '@renderer/lib/desktop'
import type { LiveCaptionFrame } from '@shared/captions/frame'
import type { LiveSegment } from '@shared/recordings/live-segment'
import type { CaptureState, CaptureStatus } from './capture-state'

/** A translated line is no turn of its own, so it has no turn order. */
export type CaptionSegment = Pick<LiveSegment, 'text'> & Partial<LiveSegment>
export type CaptionSourceState = Omit<CaptureState, 'segments'> & { segments: CaptionSegment[] }

/** How the captions window wants its frames. */
interface CaptionFormat {
  isLiveCaptionStatus(status: CaptureStatus): boolean
  buildCaptionFrame(state: CaptionSourceState): LiveCaptionFrame
  /** Equal for two frames that show the same. */
  captionFrameKey(frame: LiveCaptionFrame): string
}

const sources = new Map<string, { state: CaptionSourceState; sentKey?: string }>()
let format: CaptionFormat | null = null
let panelNames: Record<string, string> = {}
let hasLoggedFailure = false

/** Nothing is published without a format. */
export function setCaptionFormat(next: CaptionFormat | null): void {
  format = next
}

/** `source` is "cloud", or "local-" and a number. */
export function feedLiveCaptions(source: string, state: CaptionSourceState): void {
  if (!format) return
  try {
    if (format.isLiveCaptionStatus(state.status)) publish(source, state, format)
    else remove(source)
  } catch (error) {
    if (!hasLoggedFailure) console.warn('[LiveCaptions] feed failed; the recording is unaffected:', error)
    hasLoggedFailure = true
  }
}

/** The names typed in the meeting panel, by label. They win over the names of recognised voices. */
export function setCaptionSpeakerNames(names: Record<string, string>): void {
  panelNames = names
  for (const [source, { state }] of sources) feedLiveCaptions(source, state)
}

function publish(source: string, state: CaptionSourceState, format: CaptionFormat): void {
  const memory = { ...sources.get(source), state }
  sources.set(source, memory)
  const frame = format.buildCaptionFrame({ ...state, liveSpeakerNames: { ...state.liveSpeakerNames, ...panelNames } })
  const key = format.captionFrameKey(frame)
  if (key === memory.sentKey) return
  memory.sentKey = key
  desktop.liveCaptions.publish(source, frame)
}

function remove(source: string): void {
  const wasSent = sources.get(source)?.sentKey !== undefined
  sources.delete(source)
  if (wasSent) desktop.liveCaptions.publish(source, null)
}
