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
