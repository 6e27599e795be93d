/** What the floating card shows of this window's recording. */

import { currentLook, DEFAULT_LOOKS } from '@renderer/lib/appearance'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { FloatingRecorderSnapshot } from '@shared/recordings/floating-recorder'
import { PALETTE, type SpokenTurn } from '@shared/speakers/colours'
import type { Milliseconds } from '@shared/time/durations'
import type { TranscriptTurn } from './meeting-state'
import { resolveTurnDisplayName, speakingTurn } from './turn-names'

const LINE_COUNT = 2
/** The card moves its levels itself from one value to the next. */
const LEVELS_EVERY: Milliseconds = 400

type Line = FloatingRecorderSnapshot['lines'][number]

interface SpokenWords {
  turns: readonly TranscriptTurn[]
  partialText: string
  /** As `speakingTurn` takes it. */
  voice: string | null | undefined
  speakerNames: Readonly<Record<string, string>>
  colourOf(turn: SpokenTurn): string
}

/** The last two lines. The words that are being heard are one of them. */
export function floatingLines({ turns, partialText, voice, speakerNames, colourOf }: SpokenWords): Line[] {
  const lineOf = (turn: SpokenTurn | null, text: string): Line => ({
    speaker: turn ? resolveTurnDisplayName(turn, speakerNames) : '',
    voice: turn ? PALETTE.indexOf(colourOf(turn)) : -1,
    text: text.trim(),
  })
  const heard = partialText.trim()
  const lines: Line[] = heard ? [lineOf(speakingTurn(turns, partialText, voice), heard)] : []
  for (let index = turns.length - 1; index >= 0 && lines.length < LINE_COUNT; index--) {
    const turn = turns[index]
    if (turn?.text.trim()) lines.unshift(lineOf(turn, turn.text))
  }
  return lines
}

type FloatingInput = Omit<FloatingRecorderSnapshot, 'sentAt' | 'look'>

let last: { input: FloatingInput; look: string; sentAt: Milliseconds } | null = null

/** Words and states at once, levels a few times a second. */
export function publishFloatingRecorder(input: FloatingInput): void {
  const now = Date.now()
  const look = currentLook() ?? DEFAULT_LOOKS.dark
  const isSame = last?.look === look && contentKey(last.input) === contentKey(input)
  if (last && isSame && now - last.sentAt < LEVELS_EVERY) return
  last = { input, look, sentAt: now }
  send({ ...input, sentAt: now, look })
}

export function withdrawFloatingRecorder(): void {
  if (last) send(null)
  last = null
}

/** The card counts the seconds itself. */
function contentKey({ duration: _, micLevel, systemLevel, ...content }: FloatingInput): string {
  return JSON.stringify([content, micLevel === null, systemLevel === null])
}

function send(snapshot: FloatingRecorderSnapshot | null): void {
  desktop.flowOverlays.publish(snapshot).catch(logFailure('[FloatingRecorder] could not be told:'))
}
