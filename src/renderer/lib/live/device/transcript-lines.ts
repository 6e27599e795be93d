import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import type { DeviceLiveSegment } from '@shared/recordings/live-segment'
import { isUntranscribedMarker, untranscribedMarker } from '@shared/recordings/untranscribed-marker'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import { sortedByStart } from '@shared/time/spans'
import type { LiveTranscriptState } from '../capture-state'
import { batchKey, toSegment, Utterance } from './utterance'

const LIVE_SPEAKER_RECOLOUR_WINDOW_SEC: Seconds = 20

type TranscriptChanges = Partial<LiveTranscriptState<Seconds>>

export const NO_TAIL = {
  partialTranscript: '',
  partialFinalText: '',
  partialUnfinalText: '',
  partialSpeaker: undefined,
  partialTailTurnId: undefined,
  partialTailTurnOrder: undefined,
  partialLineId: undefined,
  partialStartMs: undefined,
} satisfies TranscriptChanges

/**
 * Makes readable lines of the engine's turns, which bring a few committed words each, or the tentative tail after
 * them. Each method returns what has changed in the published state.
 */
export class TranscriptLines {
  #segments: DeviceLiveSegment[] = []
  #open: Utterance | null = null
  /** The batches of closed lines, which can no longer change. */
  readonly #sealed = new Set<string>()
  /** The identity of a tail that is shown as a line of its own, until a committed line adopts it. */
  #provisionalLineId: string | undefined
  /** What is committed until the next tail comes has been read already. */
  #hasTail = false

  handleTurn(turn: WhisperStreamingTurnEvent): TranscriptChanges {
    if (turn.is_partial ?? !turn.end_of_turn) return this.#showTail(turn)
    if (turn.transcript.trim()) this.#groupCommittedBatch(turn)
    return this.#committed()
  }

  handleSpeakerUpdate({
    speakers,
    speakingNow,
    aliases,
    off,
  }: Pick<LiveSpeakerUpdate, 'speakers' | 'speakingNow' | 'aliases' | 'off'>): TranscriptChanges {
    if (off)
      return { liveSpeakerNames: undefined, liveSpeakingNow: null, liveYouLabel: undefined, liveYouLabels: undefined }

    this.#foldVoices(aliases)
    const liveYouLabels = speakers.filter(({ you }) => you).map(({ label }) => label)
    const names = speakers.flatMap(({ label, name, you }) => (name && !you ? [[label, name]] : []))
    return {
      segments: this.#segments,
      liveSpeakerNames: Object.fromEntries(names),
      liveSpeakingNow: speakingNow,
      liveYouLabel: liveYouLabels.at(-1),
      liveYouLabels,
    }
  }

  /** For an engine that never got to the end. The marker shows the loss, and lets a recording without words be saved. */
  markUntranscribedUntil(end: Seconds): TranscriptChanges {
    const start = this.#newestEnd
    if (end - start >= 1) {
      const turnOrder = this.#segments.reduce((last, line) => Math.max(last, line.turnOrder), -1) + 1
      this.#closeUtterance()
      this.#pushSegment({ start, end, text: untranscribedMarker({ start, end }), turnOrder, isFormatted: true })
    }
    return this.#committed()
  }

  #groupCommittedBatch(batch: WhisperStreamingTurnEvent): void {
    if (this.#sealed.has(batchKey(batch))) return
    if (isUntranscribedMarker(batch.transcript)) {
      this.#closeUtterance()
      this.#sealed.add(batchKey(batch))
      this.#pushSegment(toSegment(batch))
      return
    }

    // Words that are shown as a line of their own stay one.
    if (this.#open?.holds(batch) || (!this.#provisionalLineId && this.#open?.accepts(batch))) {
      this.#open.absorb(batch)
    } else {
      this.#closeUtterance()
      const isContinuation = this.#hasTail && !this.#provisionalLineId
      this.#open = new Utterance(batch, this.#provisionalLineId ?? crypto.randomUUID(), isContinuation)
    }
    this.#pushSegment(this.#open.renderOpenUtterance())
  }

  #closeUtterance(): void {
    for (const key of this.#open?.batchKeys ?? []) this.#sealed.add(key)
    this.#open = null
  }

  #pushSegment(segment: DeviceLiveSegment): void {
    const index = this.#segments.findLastIndex(
      ({ turnId, turnOrder }) => turnOrder === segment.turnOrder || (turnId !== undefined && turnId === segment.turnId),
    )
    this.#segments = index < 0 ? [...this.#segments, segment] : this.#segments.with(index, segment)
  }

  #committed(): TranscriptChanges {
    this.#provisionalLineId = undefined
    const texts = sortedByStart(this.#segments).map(({ text }) => text)
    return { ...NO_TAIL, segments: this.#segments, transcript: texts.join(' ') }
  }

  #showTail(turn: WhisperStreamingTurnEvent): TranscriptChanges {
    const isEmpty = turn.transcript.trim() === ''
    this.#hasTail = !isEmpty
    const continued = this.#open?.isContinuedAt(turn.start) ? this.#open.first : null
    this.#provisionalLineId = isEmpty || continued ? undefined : (this.#provisionalLineId ?? crypto.randomUUID())
    if (isEmpty) return NO_TAIL

    return {
      partialTranscript: turn.transcript,
      partialFinalText: turn.partial_final_text ?? '',
      partialUnfinalText: turn.partial_unfinal_text ?? turn.transcript,
      partialSpeaker: turn.speaker,
      partialTailTurnId: continued?.turn_id,
      partialTailTurnOrder: continued?.turn_order,
      partialLineId: this.#provisionalLineId,
      partialStartMs: continued ? undefined : toMilliseconds(turn.start),
    }
  }

  /** Older lines keep their label: they have been read, and would change colour far from where the eye is. */
  #foldVoices(aliases: Record<string, string>): void {
    const since = this.#newestEnd - LIVE_SPEAKER_RECOLOUR_WINDOW_SEC
    const kept = (label: string | undefined) => (label && aliases[label]) || label
    const folded = this.#segments.map((line) =>
      line.end >= since && kept(line.speaker) !== line.speaker ? { ...line, speaker: kept(line.speaker) } : line,
    )
    if (folded.some((line, index) => line !== this.#segments[index])) this.#segments = folded
    if (this.#open) this.#open.speaker = kept(this.#open.speaker)
  }

  get #newestEnd(): Seconds {
    return this.#segments.reduce((newest, { end }) => Math.max(newest, end), 0)
  }
}
