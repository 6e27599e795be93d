import { serveLiveDiscards } from './live-discards'
import { serveScreenshots } from './screenshots/serve'
import { serveMeeting } from './serve'
import { serveLocalCollections } from './serve-local-collections'
import { serveNotes } from './serve-notes'
import { serveSaveQueue } from './serve-save-queue'

export function startMeeting(): void {
  serveMeeting()
  serveNotes()
  serveSaveQueue()
  serveLocalCollections()
  serveLiveDiscards()
  serveScreenshots()
}
