import { serveLiveDiscards } from './live-discards'
import { serveMeeting } from './serve'
import { serveSaveQueue } from './serve-save-queue'

export function startMeeting(): void {
  serveMeeting()
  serveSaveQueue()
  serveLiveDiscards()
}
