import { localStore } from '@renderer/lib/local-store'

/** Where local storage says which notes of a recording the account does not have yet. */
export const UNSENT_NOTES_KEYS = {
  /** Holds the key of the copy on this computer, for as long as that is newer than the cloud's. */
  enhanced: (transcriptId: string) => `enhanced-notes-unsent:${transcriptId}`,
  own: (transcriptId: string) => `own-notes-unsent:${transcriptId}`,
  /** Holds what the cloud had when the first edit began that it does not have yet. */
  ownBase: (transcriptId: string) => `own-notes-base:${transcriptId}`,
  /** Holds what was sent without an answer, and this computer's part of it. It may have arrived, with the other's lines. */
  ownSent: (transcriptId: string) => `own-notes-sent:${transcriptId}`,
}

/** The recording was deleted for good, and none of its words stay behind. */
export function forgetUnsentNotes(transcriptId: string): void {
  for (const keyOf of Object.values(UNSENT_NOTES_KEYS)) localStore.remove(keyOf(transcriptId))
}
