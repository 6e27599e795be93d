import type { LiveSpeakerSnapshot } from '../live-speakers/types'

/** Who has spoken in a live session so far. Every window gets it, and drops the sessions of others. */
export interface LiveSpeakerUpdate extends LiveSpeakerSnapshot {
  sessionId: string
  /** Live speaker labels are off for this session. */
  off: boolean
  /** In a cloud meeting: from the label of the cloud's stream to the label of the voice here. */
  cloud?: { byCloud: Record<string, string> }
}

export type LiveSpeaker = LiveSpeakerUpdate['speakers'][number]
