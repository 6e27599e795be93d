import type { Milliseconds } from '../time/durations'
import { isSameSpeaker, type Speaker } from './letters'
import type { LiveSpeakerParams } from './params'
import { LABEL_CARRY_MAX_MS } from './spans'
import type { LiveSpeakerSpan } from './types'

/** The last hops may still change for so long. */
const SETTLE_MS: Milliseconds = 1000
const SETTLE_MAX_MS: Milliseconds = 4000

interface Hop {
  startMs: Milliseconds
  endMs: Milliseconds
  /** The voice that was heard. Null for silence. */
  voice: number | null
  /** Whom the hop is shown as. Null for a voice that is held back, and for a long silence. */
  speaker: Speaker | null
}

export interface HeardSpeaker {
  voice: number
  speaker: Speaker
  /** The voice may still turn out to be a mix of two, so it is not shown yet. */
  isHeld: boolean
  /** The voice is shown from now on. */
  isNew: boolean
}

/** Who spoke when. */
export class Timeline {
  /** Up to here, nothing changes any more. */
  settledMs: Milliseconds = 0
  private hops: Hop[] = []
  private shown: Speaker | null = null
  /** Somebody else, who has not spoken long enough to be shown. `from` is the index of their first hop. */
  private candidate: { speaker: Speaker; from: number } | null = null
  private wasPause = true
  private pauseMs: Milliseconds = 0
  private speaking: { speaker: Speaker | null; untilMs: Milliseconds } | null = null

  constructor(private readonly params: LiveSpeakerParams) {}

  get isEmpty(): boolean {
    return this.hops.length === 0
  }

  /** Where the next hop starts. */
  get endMs(): Milliseconds | null {
    return this.hops.at(-1)?.endMs ?? null
  }

  /** Stays for a moment of silence. */
  get speakingNow(): Speaker | null {
    return this.speaking?.speaker ?? null
  }

  /** In the order in which they appear. */
  speakers(): Iterable<Speaker | null> {
    return new Set(this.hops.map(({ speaker }) => speaker))
  }

  /** What was said in a stretch, without its silence. */
  spokenBetween(startMs: Milliseconds, endMs: Milliseconds): { voice: number; speaker: Speaker | null }[] {
    const inside = this.hops.filter((hop) => hop.startMs < endMs && hop.endMs > startMs)
    return inside.flatMap(({ voice, speaker }) => (voice === null ? [] : { voice, speaker }))
  }

  /** Stretches of one letter, oldest first. */
  spans(letterOf: (speaker: Speaker | null) => string | null): LiveSpeakerSpan[] {
    const spans: LiveSpeakerSpan[] = []
    for (const { startMs, endMs, speaker } of this.hops) {
      const label = letterOf(speaker)
      const last = spans.at(-1)
      if (last?.label === label && Math.abs(startMs - last.endMs) <= 1) last.endMs = endMs
      else spans.push({ startMs, endMs, label })
    }
    return spans
  }

  /** `speech` is the share of the hop that is speech, and `heard` is null for silence. */
  append(startMs: Milliseconds, endMs: Milliseconds, speech: number, heard: HeardSpeaker | null): void {
    const isHeld = heard?.isHeld ?? false
    if (heard && !isHeld) this.follow(heard.speaker)
    this.wasPause = !heard || (isHeld && this.wasPause)
    this.pauseMs = heard ? 0 : this.pauseMs + endMs - startMs
    const isNobody = isHeld || this.pauseMs > LABEL_CARRY_MAX_MS
    this.hops.push({ startMs, endMs, voice: heard?.voice ?? null, speaker: isNobody ? null : this.shown })
    this.dropBefore(endMs - this.params.timelineKeepMs)
    if (heard?.isNew) this.showHeld(heard.voice, endMs)
    this.updateSpeaking(endMs, speech)
    this.settle(endMs)
  }

  /** What was shown as one speaker is now shown as another. */
  replace(from: Speaker, to: Speaker): void {
    for (const hop of this.hops) if (isSameSpeaker(hop.speaker, from)) hop.speaker = to
    this.replaceCurrent(from, to)
  }

  /** The voice is this person, also where it was held back. */
  nameVoice(voice: number, id: string): void {
    const person: Speaker = { kind: 'person', id }
    for (const hop of this.hops) if (hop.voice === voice) hop.speaker ??= person
    this.replace({ kind: 'voice', id: voice }, person)
  }

  /** The voice is not this person after all. */
  unnameVoice(voice: number, id: string): void {
    const person: Speaker = { kind: 'person', id }
    const unnamed: Speaker = { kind: 'voice', id: voice }
    for (const hop of this.hops) if (hop.voice === voice && isSameSpeaker(hop.speaker, person)) hop.speaker = unnamed
    if (this.hops.at(-1)?.voice === voice) this.replaceCurrent(person, unnamed)
    else this.dropCandidate(person)
  }

  mergeVoices(kept: number, dropped: number): void {
    for (const hop of this.hops) if (hop.voice === dropped) hop.voice = kept
    this.replace({ kind: 'voice', id: dropped }, { kind: 'voice', id: kept })
  }

  clear(): void {
    this.hops = []
    this.shown = this.candidate = this.speaking = null
    this.wasPause = true
    this.pauseMs = 0
  }

  /** Shows somebody else only when they go on for `switchMinMs`, or after a pause. */
  private follow(speaker: Speaker): void {
    const switchHops = Math.max(1, Math.round(this.params.switchMinMs / this.params.hopMs))
    if (isSameSpeaker(speaker, this.shown)) this.candidate = null
    else if (this.shown === null || this.wasPause || switchHops === 1) this.show(speaker)
    else if (!this.candidate || !isSameSpeaker(speaker, this.candidate.speaker)) {
      this.candidate = { speaker, from: this.hops.length }
    } else if (this.hops.length + 1 - this.candidate.from >= switchHops) {
      for (const hop of this.hops.slice(this.candidate.from)) hop.speaker = speaker
      this.show(speaker)
    }
  }

  private show(speaker: Speaker): void {
    this.shown = speaker
    this.candidate = null
  }

  private replaceCurrent(from: Speaker, to: Speaker): void {
    if (isSameSpeaker(this.shown, from)) this.shown = to
    if (this.speaking && isSameSpeaker(this.speaking.speaker, from)) this.speaking.speaker = to
    this.dropCandidate(from)
  }

  private dropCandidate(speaker: Speaker): void {
    if (this.candidate && isSameSpeaker(this.candidate.speaker, speaker)) this.candidate = null
  }

  private dropBefore(time: Milliseconds): void {
    const dropped = this.hops.findIndex(({ endMs }) => endMs >= time)
    if (dropped <= 0) return
    this.hops.splice(0, dropped)
    if (this.candidate) this.candidate.from = Math.max(0, this.candidate.from - dropped)
  }

  /** Once a voice is shown, what it said before is shown as well. */
  private showHeld(voice: number, endMs: Milliseconds): void {
    const speaker: Speaker = { kind: 'voice', id: voice }
    for (const hop of this.hops) {
      const isRecent = hop.endMs >= endMs - this.params.recolourWindowMs
      const isUnnamed = hop.speaker === null || hop.speaker.kind === 'voice'
      if (hop.voice === voice && isRecent && isUnnamed) hop.speaker = speaker
    }
    if (isSameSpeaker(this.hops.at(-1)?.speaker ?? null, speaker)) this.show(speaker)
  }

  private updateSpeaking(endMs: Milliseconds, speech: number): void {
    const { minHopSpeech, speakingHoldMs } = this.params
    if (speech >= minHopSpeech) {
      const speaker = this.hops.at(-1)?.speaker ?? this.speakingNow
      this.speaking = { speaker, untilMs: endMs + speakingHoldMs }
    } else if (this.speaking && endMs > this.speaking.untilMs) this.speaking = null
  }

  /** What may still be shown as somebody else stays open, but never for long. */
  private settle(endMs: Milliseconds): void {
    const held = this.hops.findLastIndex(({ voice, speaker }) => speaker !== null || voice === null) + 1
    const firstOpen = this.hops[Math.min(held, this.candidate?.from ?? held)]?.startMs ?? endMs
    const settledMs = Math.min(endMs - SETTLE_MS, Math.max(firstOpen, endMs - SETTLE_MAX_MS))
    this.settledMs = Math.max(this.settledMs, settledMs)
  }
}
