/** Who has spoken in a live session so far. Every window gets it, and drops the sessions of others. */
export interface LiveSpeakerUpdate {
  sessionId: string
  /** `you` marks the voice of the person at this computer. */
  speakers: { label: string; name: string | null; you: boolean }[]
  speakingNow: string | null
  /** Voices that turned out to be one: from the dropped label to the kept one. */
  aliases?: Record<string, string>
  /** Live speaker labels are off for this session. */
  off?: boolean
  /** In a cloud meeting: from the label of the cloud's stream to the label of the voice here. */
  cloud?: { byCloud: Record<string, string> }
}
