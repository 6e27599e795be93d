/** The recordings of which only a page still has all the sound, as after a full disk. */
import { watchDocument } from '@main/window/document-loss'
import type { Unsubscribe } from '@shared/events'
import type { ShellPage } from '@shell/api'

const holders = new Map<string, Unsubscribe>()

/** Call it when sound could not be written to the session's backup. */
export function holdUnsavedSound(sessionId: string, page: ShellPage): void {
  if (!holders.has(sessionId))
    holders.set(
      sessionId,
      watchDocument(page, () => holders.delete(sessionId)),
    )
}

/** The recording was saved or discarded. */
export function releaseUnsavedSound(sessionId: string): void {
  holders.get(sessionId)?.()
  holders.delete(sessionId)
}

export function hasUnsavedSound(): boolean {
  return holders.size > 0
}
