import type { MeetingScreenPlatform } from '@shared/recordings/meeting-screen-source'

/** A call that is under way. The idle window of a meeting program matches none of these. */
const BROWSER_MEETING_PATTERNS: [RegExp, MeetingScreenPlatform][] = [
  [/\bmeet\.google\.com\b|\bMeet\s[-–—]\s[a-z]{3}-[a-z]{4}-[a-z]{3}\b/i, 'meet'],
  [/\bZoom (Meeting|Webinar)\b|\bzoom\.us\/(j|wc)\//i, 'zoom'],
  [/^(?!(Chat|Activity|Calendar) \|).*\b(Meeting|Call)\b.*\| Microsoft Teams\b/i, 'teams'],
  [/\bWebex (Meeting|Webinar)\b|\bwebex\.com\/(meet|join)\//i, 'webex'],
]

/** A video about a meeting is no meeting. */
const MEDIA_APPS = /\b(YouTube|Vimeo|Netflix|Twitch|Spotify|VLC media player|mpv)\b/i

export function meetingPlatformOfTitle(title: string): MeetingScreenPlatform | null {
  if (MEDIA_APPS.test(title)) return null
  return BROWSER_MEETING_PATTERNS.find(([pattern]) => pattern.test(title))?.[1] ?? null
}
