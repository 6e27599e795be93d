import { runInBackground } from '@main/background'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { type MeetingDetector, PROBE_INTERVAL_MS } from './detector'
import type { DetectedMeeting } from './parse'

/** A little later than the probes allow, so that each look is a new one. */
export const POLL_INTERVAL_MS = PROBE_INTERVAL_MS + SECOND / 2
/** A program that is only looked at for a moment is no call. */
const CONFIRM_POLLS = 2
const ABSENCE_REARM_POLLS = 3

interface Sighting {
  meeting: DetectedMeeting
  seen: number
  missed: number
  isConfirmed: boolean
}

/** Knows which calls go on, and announces each one once. */
export class MeetingDetectionService extends Emitter<{
  'meeting-detected': [meeting: DetectedMeeting]
  /** The list of calls has become longer or shorter. */
  'active-changed': []
}> {
  readonly #sightings = new Map<string, Sighting>()
  #timer: NodeJS.Timeout | undefined

  constructor(private readonly detector: Pick<MeetingDetector, 'detectRunningMeetingApps' | 'isBlind'>) {
    super()
  }

  start(): void {
    this.#timer ??= setInterval(
      () => runInBackground('[ProcessMonitor] looking for meetings', () => this.pollOnce()),
      POLL_INTERVAL_MS,
    ).unref()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  getActiveMeetings(): DetectedMeeting[] {
    return [...this.#sightings.values()].filter(({ isConfirmed }) => isConfirmed).map(({ meeting }) => meeting)
  }

  async pollOnce(): Promise<void> {
    if (this.detector.isBlind()) return
    const found = await this.detector.detectRunningMeetingApps()
    const gone = this.#countMissing(found)
    const confirmed = found.filter((meeting) => this.#countSeen(meeting))
    if (gone || confirmed.length > 0) this.emit('active-changed')
    for (const meeting of confirmed) this.emit('meeting-detected', meeting)
  }

  /** Returns whether this look confirms it. */
  #countSeen(meeting: DetectedMeeting): boolean {
    const sighting = this.#sightings.get(meeting.platform) ?? { meeting, seen: 0, missed: 0, isConfirmed: false }
    this.#sightings.set(meeting.platform, sighting)
    Object.assign(sighting, { meeting, seen: sighting.seen + (meeting.isRepeated ? 0 : 1), missed: 0 })
    if (sighting.isConfirmed || sighting.seen < CONFIRM_POLLS) return false
    sighting.isConfirmed = true
    return true
  }

  /** Returns whether a call has ended. */
  #countMissing(found: DetectedMeeting[]): boolean {
    let hasEnded = false
    for (const [platform, sighting] of this.#sightings) {
      if (found.some((meeting) => meeting.platform === platform)) continue
      sighting.seen = 0
      if (++sighting.missed < ABSENCE_REARM_POLLS) continue
      this.#sightings.delete(platform)
      hasEnded ||= sighting.isConfirmed
    }
    return hasEnded
  }
}
