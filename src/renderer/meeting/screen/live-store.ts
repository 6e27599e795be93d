import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { create } from 'zustand'

interface MeetingScreenLive {
  /** The meeting whose screen video is starting, and the one whose video records. */
  startingFor: string | null
  live: string | null
  isPaused: boolean
  /** Of the last video. The editor may be showing those of another recording meanwhile. */
  screenshotCount: number
  /** What the last video records. */
  source: ScreenCaptureSource | null
}

export const useMeetingScreenLive = create<MeetingScreenLive>(() => ({
  startingFor: null,
  live: null,
  isPaused: false,
  screenshotCount: 0,
  source: null,
}))
