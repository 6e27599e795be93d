/** Files dropped on the window wait here for the transcribe hub: a `File` cannot travel in a history entry. */
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'

export const FILES_DROPPED_EVENT = 'files-dropped'

declare global {
  interface Window {
    __droppedFiles?: File[]
  }
  interface WindowEventMap {
    [FILES_DROPPED_EVENT]: CustomEvent<{ files: File[] }>
  }
}

export function leaveDroppedFiles(files: File[]): void {
  window.__droppedFiles = files
}

export function takeDroppedFiles(): File[] {
  const files = window.__droppedFiles ?? []
  delete window.__droppedFiles
  return files
}

onSignOutCleanup(() => void takeDroppedFiles())
