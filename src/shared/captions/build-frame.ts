/** Makes the frames of a recording that is being transcribed. */

import type { CaptionSpeaker, LiveCaptionFrame, LiveCaptionLine } from './frame'
import { LIVE_CAPTION_MAX_BLOCKS, LIVE_CAPTION_MAX_CHARS } from './frame'
import { captionTokens, countCaptionTokens } from './tokens'

interface CaptionSegment {
  text: string
  turnOrder?: number
  turnId?: string
  lineId?: string
  speaker?: string
  ownerByMic?: boolean
}

interface WordsBeingHeard {
  partialTranscript?: string
  partialFinalText?: string
  partialUnfinalText?: string
}

/** What is read of a recording's state. */
interface CaptionedRecording extends WordsBeingHeard {
  status: string
  segments: readonly CaptionSegment[]
  partialSpeaker?: string
  partialLineId?: string
  partialTailTurnId?: string
  partialTailTurnOrder?: number
  liveSpeakerNames?: Readonly<Record<string, string>>
  /** Absent when the recording has no live speaker labels. */
  liveSpeakingNow?: string | null
  liveYouLabel?: string
  liveYouLabels?: readonly string[]
}

export function isLiveCaptionStatus(status: string): boolean {
  return status === 'recording' || status === 'paused'
}

export function buildCaptionFrame(recording: CaptionedRecording): LiveCaptionFrame {
  const lines = recording.segments.slice(-LIVE_CAPTION_MAX_BLOCKS).map((segment) => lineOf(segment, recording))
  addWordsBeingHeard(lines, recording)
  const { liveSpeakingNow } = recording
  return {
    lines: lines.slice(-LIVE_CAPTION_MAX_BLOCKS).map(clampLine),
    paused: recording.status === 'paused',
    ...(liveSpeakingNow !== undefined && { speakingNow: speakerOf(liveSpeakingNow, recording) ?? null }),
  }
}

/** Two frames with the same key draw the same captions. */
export function captionFrameKey({ lines, paused, speakingNow }: LiveCaptionFrame): string {
  const speaking = speakingNow === undefined ? '-' : speakerKey(speakingNow)
  const keys = lines.map(
    ({ text, tail, speaker, id = '', live, cut = 0 }) =>
      `\u0001${text}\u0002${tail}\u0003${speakerKey(speaker)}\u0005${id}|${live ? 1 : 0}|${cut}`,
  )
  return `${paused ? 'p' : 'r'}\u0004${speaking}${keys.join('')}`
}

/** The settled and the moving words of what is being heard. Some engines repeat the moving ones in the settled text. */
export function splitPartial({
  partialTranscript = '',
  partialFinalText = '',
  partialUnfinalText = '',
}: WordsBeingHeard): Pick<LiveCaptionLine, 'text' | 'tail'> {
  const [text, tail] = [partialFinalText.trim(), partialUnfinalText.trim()]
  if (!text && !tail) return { text: '', tail: partialTranscript.trim() }
  const isRepeated = tail !== '' && (text === tail || text.endsWith(` ${tail}`))
  return { text: isRepeated ? text.slice(0, -tail.length).trim() : text, tail }
}

/** Cuts words from the front of a line that is too long. */
export function clampLine<Line extends LiveCaptionLine>(line: Line): Line {
  const { text, tail, cut = 0 } = line
  if (text.length + tail.length + 1 <= LIVE_CAPTION_MAX_CHARS) return line
  const isTailTooLong = tail.length >= LIVE_CAPTION_MAX_CHARS
  const kept = isTailTooLong
    ? { text: '', tail: tailChars(tail, LIVE_CAPTION_MAX_CHARS) }
    : { text: tailChars(text, LIVE_CAPTION_MAX_CHARS - tail.length - 1), tail }
  const dropped = countWords(line) - countWords(kept)
  return { ...line, ...kept, cut: cut + Math.max(0, dropped) }
}

function countWords({ text, tail }: Pick<LiveCaptionLine, 'text' | 'tail'>): number {
  return countCaptionTokens(text) + countCaptionTokens(tail)
}

/** Begins with a whole word where there are spaces, and never with half a character. */
function tailChars(text: string, count: number): string {
  if (text.length <= count) return text
  if (count <= 0) return ''
  const end = text.slice(-count)
  const isWordCut = !/\s/.test(text.charAt(text.length - count - 1))
  const nextWord = isWordCut ? end.search(/\s/) : 0
  return (nextWord > 0 ? end.slice(nextWord) : end).trimStart().replace(/^[\udc00-\udfff]/, '')
}

function lineOf(segment: CaptionSegment, recording: CaptionedRecording): LiveCaptionLine {
  const { text, speaker, lineId, turnId, turnOrder } = segment
  const id = lineId ?? turnId ?? (turnOrder === undefined ? undefined : `turn-${turnOrder}`)
  const spoken = speakerOf(speaker, recording)
  return {
    text: text.trim(),
    tail: '',
    ...(id && { id }),
    ...(spoken && { speaker: segment.ownerByMic ? { ...spoken, you: true } : spoken }),
  }
}

/** They continue a committed line or begin one, as in the transcript. */
function addWordsBeingHeard(lines: LiveCaptionLine[], recording: CaptionedRecording): void {
  const { segments, partialTailTurnId, partialTailTurnOrder, partialLineId: id } = recording
  const heard = splitPartial(recording)
  if (!heard.text && !heard.tail) return

  const continued = segments.findLastIndex(
    ({ turnId, turnOrder }) =>
      (partialTailTurnId !== undefined && turnId === partialTailTurnId) ||
      (partialTailTurnOrder !== undefined && turnOrder === partialTailTurnOrder),
  )
  const place = continued - segments.length + lines.length
  const line = continued < 0 ? undefined : lines[place]
  if (line) {
    lines[place] = { ...line, text: joinTexts(line.text, heard.text), tail: heard.tail, live: true }
  } else if (!id || !segments.some(({ lineId }) => lineId === id)) {
    const speaker = speakerOf(recording.partialSpeaker, recording)
    lines.push({ ...heard, live: true, ...(id && { id }), ...(speaker && { speaker }) })
  }
}

function joinTexts(before: string, after: string): string {
  const isOneScript = captionTokens(before.slice(-1))[0]?.cjk && captionTokens(after.slice(0, 1))[0]?.cjk
  return [before, after].filter(Boolean).join(isOneScript ? '' : ' ')
}

function speakerOf(label: string | null | undefined, recording: CaptionedRecording): CaptionSpeaker | undefined {
  if (!label) return undefined
  const { liveSpeakerNames: names = {}, liveYouLabel, liveYouLabels = [] } = recording
  const name = Object.hasOwn(names, label) ? names[label]?.trim() : null
  return { label, name: name || null, you: label === liveYouLabel || liveYouLabels.includes(label) }
}

function speakerKey(speaker: CaptionSpeaker | null | undefined): string {
  return speaker ? `${speaker.label}|${speaker.name ?? ''}|${speaker.you ? 1 : 0}` : ''
}
