/*
 * Sets up everything the meeting area answers by calling one registering function per concern,
 * none of which takes an argument or hands a result to the next.
 */
import { serveLiveDiscards } from './live-discards'
import { serveScreenshots } from './screenshots/serve'
import { serveMeeting } from './serve'
import { serveLocalCollections } from './serve-local-collections'
import { serveNotePictures } from './serve-note-pictures'
import { serveNotes } from './serve-notes'
import { serveSaveQueue } from './serve-save-queue'

export function startMeeting(): void {
  serveMeeting()
  serveNotes()
  serveNotePictures()
  serveSaveQueue()
  serveLocalCollections()
  serveLiveDiscards()
  serveScreenshots()
}
