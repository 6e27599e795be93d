import { serveLiveDiscards } from './live-discards'
import { serveMeeting } from './serve'
import { serveNotes } from './serve-notes'
import { serveSaveQueue } from './serve-save-queue'

export function startMeeting(): void {
  serveMeeting()
  serveNotes()
  serveSaveQueue()
  serveLiveDiscards()
}
