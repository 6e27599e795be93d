import type { Platform } from '../launch-values'

export type MeetingScreenPlatform = 'zoom' | 'teams' | 'webex' | 'slack' | 'discord' | 'meet'

/** The same in every language. */
export const MEETING_PLATFORM_NAMES: Record<MeetingScreenPlatform, string> = {
  zoom: 'Zoom',
  teams: 'Microsoft Teams',
  meet: 'Google Meet',
  webex: 'Webex',
  slack: 'Slack',
  discord: 'Discord',
}

/** Whose calls can be noticed. On Linux only a program that runs for the length of a call tells of one. */
export function noticedPlatforms(system: Platform): MeetingScreenPlatform[] {
  return system === 'linux' ? ['zoom', 'webex'] : (Object.keys(MEETING_PLATFORM_NAMES) as MeetingScreenPlatform[])
}

export interface ScreenSourceLite {
  id: string
  name: string
  /** Empty for a window. */
  display_id: string
}

/** What a meeting records when the person has picked nothing. `displayNumber` counts from 1. */
export type MeetingScreenAutoSource =
  | { kind: 'meeting-window'; platform: MeetingScreenPlatform; source: ScreenSourceLite }
  | { kind: 'screen'; displayNumber: number; source: ScreenSourceLite }
