/** Sends the words of each live recording to the captions window. It can never disturb a recording. */

import { desktop } from '@renderer/lib/desktop'
import { buildCaptionFrame, captionFrameKey, isLiveCaptionStatus } from '@shared/captions/build-frame'
import { LIVE_CAPTION_MAX_BLOCKS, type LiveCaptionFrame } from '@shared/captions/frame'
import type { LiveSegment } from '@shared/recordings/live-segment'
import type { CaptureState } from './capture-state'
import { showLiveText, tidyLiveTail } from './tidy-text'

/** A translated line is no turn of its own, so it has no turn order. */
export type CaptionSegment = Pick<LiveSegment, 'text'> & Partial<LiveSegment>
export type CaptionSourceState = Omit<CaptureState, 'segments'> & { segments: CaptionSegment[] }

const sources = new Map<string, { state: CaptionSourceState; sentKey?: string }>()
let panelNames: Record<string, string> = {}
let hasLoggedFailure = false

/** `source` is "cloud", or "local-" and a number. */
export function feedLiveCaptions(source: string, state: CaptionSourceState): void {
  try {
    if (isLiveCaptionStatus(state.status)) publish(source, state)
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

function publish(source: string, state: CaptionSourceState): void {
  const memory = { ...sources.get(source), state }
  sources.set(source, memory)
  const frame = buildFrame(state)
  const key = captionFrameKey(frame)
  if (key === memory.sentKey) return
  memory.sentKey = key
  desktop.liveCaptions.publish(source, frame)
}

/** The words as the transcript beside the recording shows them. */
function buildFrame(state: CaptionSourceState): LiveCaptionFrame {
  const segments = state.segments
    .slice(-LIVE_CAPTION_MAX_BLOCKS)
    .map((segment) => ({ ...segment, text: showLiveText(segment.text) }))
  const liveSpeakerNames = { ...state.liveSpeakerNames, ...panelNames }
  const frame = buildCaptionFrame({ ...state, segments, liveSpeakerNames })
  const lines = frame.lines.map((line) => (line.tail ? { ...line, tail: tidyLiveTail(line.text, line.tail) } : line))
  return { ...frame, lines }
}

function remove(source: string): void {
  const wasSent = sources.get(source)?.sentKey !== undefined
  sources.delete(source)
  if (wasSent) desktop.liveCaptions.publish(source, null)
}
