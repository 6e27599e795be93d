/** Who has spoken in a live session so far. Every window gets it, and drops the sessions of others. */
export interface LiveSpeakerUpdate {
  sessionId: string
  speakers: LiveSpeaker[]
  speakingNow: string | null
  /** Voices that turned out to be one: from the dropped label to the kept one. */
  aliases?: Record<string, string>
  /** Live speaker labels are off for this session. */
  off?: boolean
  /** In a cloud meeting: from the label of the cloud's stream to the label of the voice here. */
  cloud?: { byCloud: Record<string, string> }
}

export interface LiveSpeaker {
  label: string
  name: string | null
  /** The voice of the person at this computer. */
  you: boolean
  /** Known by a voice sample or a stored voiceprint. */
  person?: boolean
  /** The tracker's guess, when a stored voiceprint is close but not close enough. */
  likely?: { kind: 'you' | 'named'; name: string | null; profileId: string }
}
