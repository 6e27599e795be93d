import type { SpeakerRevisionFrame, TurnFrame, TurnWord } from '@shared/cloud/relay'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { CloudLiveSegment } from '@shared/recordings/live-segment'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { LiveTranscriptState, SpeakerRelabel } from '../../capture-state'
import type { SpeechSource } from '../../owner-speech-timeline'
import type { StreamPosition } from '../relay/upstream'
import { cutOpenTurn, mergeTurnWords, splitOpenTurn } from './open-turn'
import { isSpeakerSentinel, turnKey } from './speaker-keys'

/** A shorter interjection is nearly always given to the wrong person. */
const SHORT_UTTERANCE_MS = 500
/** With less speech, another label may be a slip. */
const MIN_VOICE_MS = 3 * SECOND

type TranscriptChanges = Partial<LiveTranscriptState<Milliseconds>>

export interface TurnListener {
  onChange(changes: TranscriptChanges): void
  /** A turn was committed, or a committed one changed. */
  onFinalTurn?(segment: CloudLiveSegment): void
  /** Whether this stretch of the recording was spoken into the microphone, or came out of the computer. */
  findSource?(startMs: Milliseconds, endMs: Milliseconds): SpeechSource | null
}

interface OpenTurn {
  key: number
  stream: StreamPosition
  frame: TurnFrame
  words: Set<TurnWord>
}

const NO_OPEN_TEXT: TranscriptChanges = {
  partialTranscript: '',
  partialFinalText: '',
  partialUnfinalText: '',
  partialSpeaker: undefined,
  partialLineId: undefined,
  partialLineTurnOrder: undefined,
  partialStartMs: undefined,
}

/** Makes the live transcript of one recording from the turns of its streams. A published list is never changed. */
export class TurnStore {
  #segments: CloudLiveSegment[] = []
  #open: OpenTurn | null = null
  readonly #revisedSpeakers = new Set<number>()
  /** The turns that came out of the computer. */
  readonly #playedTurns = new Set<number>()
  #othersLabels: readonly string[] = []
  #isOwnerUnclear = false

  constructor(private readonly listener: TurnListener) {}

  /** In the order of their keys. */
  get segments(): CloudLiveSegment[] {
    return this.#segments
  }

  /** Null before the first words. */
  get currentTurnOrder(): number | null {
    return this.#open?.key ?? this.#segments.at(-1)?.turnOrder ?? null
  }

  handleTurnMessage(frame: TurnFrame, stream: StreamPosition): void {
    const key = turnKey(stream.epoch, frame.turn_order)
    // The formatted re-send of a turn can come when the next one has begun, and must leave that one alone.
    const words = this.#open?.key === key ? this.#open.words : new Set<TurnWord>()
    mergeTurnWords(words, frame.words ?? [])
    const turn = { key, stream, frame, words }
    if (frame.end_of_turn) this.#commit(turn)
    else if (this.#indexOf(key) < 0 && key >= (this.#open?.key ?? key)) this.#showOpenTurn(turn)
  }

  /** Keeps the words of a turn that its stream can no longer finalise, up to where the save has the sound transcribed. */
  commitOpenTurn({ epoch }: StreamPosition, endMs: Milliseconds | null): void {
    const turn = this.#open
    if (turn?.stream.epoch !== epoch) return
    const { transcript, words } = cutOpenTurn(turn.frame.transcript, sortedWords(turn), endMs ?? Infinity)
    this.#commitUnfinished({ ...turn, frame: { ...turn.frame, transcript }, words: new Set(words) })
  }

  applySpeakerRevision({ revisions }: SpeakerRevisionFrame, epoch: number): void {
    if (!Array.isArray(revisions)) return
    const speakerRelabels: SpeakerRelabel[] = []
    for (const entry of revisions) {
      const to = isRecord(entry) && knownLabel(entry.speaker_label)
      if (!to || !Number.isInteger(entry.turn_order) || entry.turn_order < 0) continue
      const turnOrder = turnKey(epoch, entry.turn_order)
      const segment = this.#segments[this.#indexOf(turnOrder)]
      if (!segment) continue
      this.#revisedSpeakers.add(turnOrder)
      if (segment.speaker === to) continue
      speakerRelabels.push({ turnOrder, from: segment.speaker, to })
      this.#upsert({ ...segment, speaker: to })
    }
    if (speakerRelabels.length > 0) this.listener.onChange({ segments: this.#segments, speakerRelabels })
    this.#takeOthersFromOwner()
  }

  /** The microphone hears everybody in the room. These labels are of voices that are known not to be the owner's. */
  setOthersLabels(labels: readonly string[]): void {
    this.#othersLabels = labels
    this.#takeOthersFromOwner()
  }

  #takeOthersFromOwner(): void {
    this.#isOwnerUnclear = this.#isEverybodyInRoom()
    const mistaken = this.#segments.filter(({ ownerByMic, speaker }) => ownerByMic && this.#isOther(speaker))
    for (const { ownerByMic: _, ...segment } of mistaken) this.#upsert(segment)
    if (mistaken.length > 0) this.listener.onChange({ segments: this.#segments })
  }

  /** Of several unknown voices in one room, any may be the owner's, so none gets the name, nor does a turn without a label. */
  #isOther(label: string | undefined): boolean {
    return this.#isOwnerUnclear || (label !== undefined && this.#othersLabels.includes(label))
  }

  /**
   * Whether several unknown voices were heard, and none of them through the computer. A notification or a ringing phone
   * may cover some turns of a voice in the room, but not most of what it says.
   */
  #isEverybodyInRoom(): boolean {
    const spokenMs = new Map<string, { all: Milliseconds; played: Milliseconds }>()
    for (const { turnOrder, speaker, start, end } of this.#segments) {
      if (!speaker) continue
      const voice = spokenMs.get(speaker) ?? { all: 0, played: 0 }
      voice.all += end - start
      if (this.#playedTurns.has(turnOrder)) voice.played += end - start
      spokenMs.set(speaker, voice)
    }
    const voices = [...spokenMs].filter(([, { all }]) => all >= MIN_VOICE_MS)
    const unknown = voices.filter(([label]) => !this.#othersLabels.includes(label))
    return unknown.length > 1 && voices.every(([, { all, played }]) => played <= all / 2)
  }

  #showOpenTurn(turn: OpenTurn): void {
    if (this.#open && this.#open.key !== turn.key) this.#commitUnfinished(this.#open)
    this.#open = turn
    const words = sortedWords(turn)
    const { finalText, unfinalText } = splitOpenTurn(turn.frame.transcript, words)
    if (!finalText && !unfinalText) {
      this.listener.onChange(NO_OPEN_TEXT)
      return
    }
    this.listener.onChange({
      partialTranscript: turn.frame.transcript,
      partialFinalText: finalText,
      partialUnfinalText: unfinalText,
      partialSpeaker: knownLabel(turn.frame.speaker_label),
      partialLineId: lineIdOf(turn.key),
      partialLineTurnOrder: turn.key,
      partialStartMs: this.#timesOf(turn, words).start,
    })
  }

  #commitUnfinished(turn: OpenTurn): void {
    const { finalText, unfinalText } = splitOpenTurn(turn.frame.transcript, sortedWords(turn))
    this.#commit({ ...turn, frame: { ...turn.frame, transcript: `${finalText} ${unfinalText}`.trim() } })
  }

  #commit(turn: OpenTurn): void {
    const wasOpen = this.#open?.key === turn.key
    if (wasOpen) this.#open = null
    if (turn.frame.transcript.trim()) {
      this.#upsert(this.#toSegment(turn))
      this.#takeOthersFromOwner()
    }
    const transcript = this.#segments.map(({ text }) => text).join(' ')
    this.listener.onChange({ segments: this.#segments, transcript, ...(wasOpen && NO_OPEN_TEXT) })
  }

  #toSegment(turn: OpenTurn): CloudLiveSegment {
    const { key, frame } = turn
    const words = sortedWords(turn)
    const known = this.#segments[this.#indexOf(key)]
    const { start, end } = known && words.length === 0 ? known : this.#timesOf(turn, words)
    const speaker = this.#revisedSpeakers.has(key) ? known?.speaker : this.#normalizeSpeaker(turn, words)
    const source = this.listener.findSource?.(start, end)
    if (source === 'computer') this.#playedTurns.add(key)
    return {
      turnOrder: key,
      lineId: lineIdOf(key),
      start,
      end,
      text: frame.transcript,
      isFormatted: frame.turn_is_formatted,
      ...(speaker && { speaker }),
      ...(!this.#isOther(speaker) && source === 'microphone' && { ownerByMic: true }),
    }
  }

  /** A turn without words lies where the one before it ended. */
  #timesOf({ stream: { offsetMs } }: OpenTurn, words: TurnWord[]): { start: Milliseconds; end: Milliseconds } {
    const [first, last] = [words[0], words.at(-1)]
    if (first && last) return { start: offsetMs + first.start, end: offsetMs + last.end }
    const time = Math.max(offsetMs, this.#segments.at(-1)?.end ?? 0)
    return { start: time, end: time }
  }

  /** Also mends the turn before this one, when its label was a short flicker between two turns of one speaker. */
  #normalizeSpeaker({ key, frame }: OpenTurn, words: TurnWord[]): string | undefined {
    const label = knownLabel(frame.speaker_label)
    if (!label) return undefined
    const lastIndex = this.#segments.findLastIndex(({ turnOrder }) => turnOrder < key)
    const last = this.#segments[lastIndex]
    if (!last?.speaker || last.speaker === label) return label

    const [firstWord, lastWord] = [words[0], words.at(-1)]
    if (firstWord && lastWord && lastWord.end - firstWord.start < SHORT_UTTERANCE_MS) return last.speaker
    const isBetween = this.#segments[lastIndex - 1]?.speaker === label && !this.#revisedSpeakers.has(last.turnOrder)
    if (isBetween && last.end - last.start < MIN_VOICE_MS) this.#upsert({ ...last, speaker: label })
    return label
  }

  #upsert(segment: CloudLiveSegment): void {
    const place = this.#segments.findLastIndex(({ turnOrder }) => turnOrder < segment.turnOrder) + 1
    const isKnown = this.#segments[place]?.turnOrder === segment.turnOrder
    this.#segments = this.#segments.toSpliced(place, isKnown ? 1 : 0, segment)
    this.listener.onFinalTurn?.(segment)
  }

  #indexOf(key: number): number {
    const index = this.#segments.findLastIndex(({ turnOrder }) => turnOrder <= key)
    return this.#segments[index]?.turnOrder === key ? index : -1
  }
}

function sortedWords({ words }: OpenTurn): TurnWord[] {
  return [...words].sort((a, b) => a.start - b.start)
}

function knownLabel(label: unknown): string | undefined {
  return isNonEmptyText(label) && !isSpeakerSentinel(label) ? label : undefined
}

function lineIdOf(key: number): string {
  return `cloud:${key}`
}
