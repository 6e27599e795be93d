/** Sends the words of each live recording to the captions window. It can never disturb a recording. */

import { desktop } from '@renderer/lib/desktop'
import { buildCaptionFrame, captionFrameKey, isLiveCaptionStatus } from '@shared/captions/build-frame'
import { LIVE_CAPTION_MAX_BLOCKS, type LiveCaptionFrame } from '@shared/captions/frame'
import type { LiveSegment } from '@shared/recordings/live-segment'
import type { CaptureState } from './capture-state'
import { showLiveText, tidyLiveTail } from './tidy-text'

/** A translated line is no turn of its own, so it has no turn order. */
export type CaptionSegment = Pick<LiveSegment, 'text'> & Partial<LiveSegment>
type CaptionSourceState = Omit<CaptureState, 'segments'> & { segments: CaptionSegment[] }

interface Source {
  state: CaptionSourceState
  sentKey?: string
  /** The last frame had words that were being heard. */
  isHearing?: boolean
  restTimer?: ReturnType<typeof setTimeout>
}

/** An engine commits words, and sends what it still hears right after. Between the two, rows would vanish and come back. */
const REST_WAIT_MS = 50

const sources = new Map<string, Source>()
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

function publish(source: string, state: CaptionSourceState, { hasWaited = false } = {}): void {
  const memory: Source = { ...sources.get(source), state }
  sources.set(source, memory)
  const frame = buildFrame(state)
  const key = captionFrameKey(frame)
  if (key === memory.sentKey) return
  const isHearing = frame.lines.some(({ live }) => live)
  if (memory.isHearing && !isHearing && !hasWaited) {
    memory.restTimer ??= setTimeout(() => publishAfterWait(source), REST_WAIT_MS)
    return
  }
  clearTimeout(memory.restTimer)
  Object.assign(memory, { sentKey: key, isHearing, restTimer: undefined })
  desktop.liveCaptions.publish(source, frame)
}

function publishAfterWait(source: string): void {
  const memory = sources.get(source)
  if (!memory) return
  memory.restTimer = undefined
  publish(source, memory.state, { hasWaited: true })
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
  const { sentKey, restTimer } = sources.get(source) ?? {}
  clearTimeout(restTimer)
  sources.delete(source)
  if (sentKey !== undefined) desktop.liveCaptions.publish(source, null)
}
