import { desktop, logFailure } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'

const keysOf = (text: 'own' | 'enhanced') => ({
  /** Holds the key of the copy on this computer, for as long as that is newer than the cloud's. */
  unsent: (transcriptId: string) => `${text}-notes-unsent:${transcriptId}`,
  /** Holds what the cloud had when the first edit began that it does not have yet. */
  base: (transcriptId: string) => `${text}-notes-base:${transcriptId}`,
  /** Holds what was sent without an answer, and this computer's part of it. It may have arrived, with the other's lines. */
  sent: (transcriptId: string) => `${text}-notes-sent:${transcriptId}`,
})

/** Where local storage says which notes of a recording the account does not have yet. */
export const UNSENT_NOTES_KEYS = {
  own: keysOf('own'),
  enhanced: {
    ...keysOf('enhanced'),
    /** Holds the `trimmedAt` of those that a model has written, empty for null. */
    trim: (transcriptId: string) => `enhanced-notes-trim:${transcriptId}`,
  },
}

const PREFIXES = Object.values(UNSENT_NOTES_KEYS).flatMap((keys) => Object.values(keys).map((keyOf) => keyOf('')))

/**
 * When the account deletes a recording for good, the main process deletes its notes here, and so tells which keys have
 * nothing left to send. It refuses to read the notes of another user, who still has to send them.
 */
export async function forgetNotesOfDeletedRecordings(): Promise<void> {
  const ids = new Set(PREFIXES.flatMap((prefix) => localStore.keys(prefix).map((key) => key.slice(prefix.length))))
  for (const id of ids) {
    const keptUnder = [id, localStore.read(UNSENT_NOTES_KEYS.enhanced.unsent(id)) ?? id]
    const kept = await Promise.all(keptUnder.map((key) => desktop.notes.load(key))).catch(
      logFailure('[Meeting] notes that are still to be sent could not be read:'),
    )
    if (kept?.every((notes) => notes === null)) for (const prefix of PREFIXES) localStore.remove(prefix + id)
  }
}
