import { speakerLabelFor } from './spans'

/** Whom a moment of the conversation is shown as. */
export type Speaker =
  /** An unnamed voice. */
  | { kind: 'voice'; id: number }
  /** Somebody who was added with a sample, or is known by a stored voiceprint. */
  | { kind: 'person'; id: string }
  /** Whoever spoke where a recognised voice does not sound like its person. */
  | { kind: 'unlike'; id: number }

export function isSameSpeaker(one: Speaker | null, other: Speaker | null): boolean {
  return one?.kind === other?.kind && one?.id === other?.id
}

/** The letters of one conversation. A speaker keeps theirs, also after they were removed. */
export class Letters {
  /** Letters of speakers who turned out to be somebody else, with the letter that now stands for them. */
  readonly aliases = new Map<string, string>()
  private taken = 0
  private readonly own: Record<Speaker['kind'], Map<Speaker['id'], string>> = {
    voice: new Map(),
    person: new Map(),
    unlike: new Map(),
  }

  /** The letter to show. Null for somebody who has not appeared yet. */
  of(speaker: Speaker | null): string | null {
    const own = speaker && this.ownOf(speaker)
    return own === null || speaker?.kind === 'person' ? own : this.follow(own)
  }

  /** The letter that the speaker was given, whatever stands for it now. */
  ownOf({ kind, id }: Speaker): string | null {
    return this.own[kind].get(id) ?? null
  }

  follow(letter: string): string {
    return this.aliases.get(letter) ?? letter
  }

  /** Gives the speaker the next letter, unless they have one. */
  takeFor(speaker: Speaker): void {
    if (this.ownOf(speaker) === null) this.give(speaker, speakerLabelFor(this.taken++))
  }

  give({ kind, id }: Speaker, letter: string): void {
    this.own[kind].set(id, letter)
  }

  takeBack({ kind, id }: Speaker): void {
    this.own[kind].delete(id)
  }

  alias(from: string, to: string): void {
    this.aliases.set(from, to)
    for (const [letter, target] of this.aliases) if (target === from) this.aliases.set(letter, to)
    this.aliases.delete(to)
  }

  clear(): void {
    for (const held of [this.aliases, ...Object.values(this.own)]) held.clear()
  }
}
