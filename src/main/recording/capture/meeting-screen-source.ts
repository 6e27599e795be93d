import { getShell } from '@main/shell'
import { getMainWindow } from '@main/window/main-window'
import { createLogger } from '@node/log'
import type {
  MeetingScreenAutoSource,
  MeetingScreenPlatform,
  ScreenSourceLite,
} from '@shared/recordings/meeting-screen-source'
import { listSourcesOrScreens } from './sources'

const log = createLogger('Main')

/** A call that was noticed, and where: a browser's window is named by its title, `browser (TITLE)`. */
export interface NoticedMeeting {
  platform: MeetingScreenPlatform
  processName: string
}

interface Desktop {
  meetings: NoticedMeeting[]
  sources: ScreenSourceLite[]
  /** Of the display that the main window is on. */
  ownDisplayId: string | null
  displayIds: string[]
}

/** A call that is under way. The idle window of a meeting program matches none of these. */
const BROWSER_MEETING_PATTERNS: [RegExp, MeetingScreenPlatform][] = [
  [/\bmeet\.google\.com\b|\bMeet\s[-–—]\s[a-z]{3}-[a-z]{4}-[a-z]{3}\b/i, 'meet'],
  [/\bZoom (Meeting|Webinar)\b|\bzoom\.us\/(j|wc)\//i, 'zoom'],
  [/^(?!(Chat|Activity|Calendar) \|).*\b(Meeting|Call)\b.*\| Microsoft Teams\b/i, 'teams'],
  [/\bWebex (Meeting|Webinar)\b|\bwebex\.com\/(meet|join)\//i, 'webex'],
]

/** A video about a meeting is no meeting: its title ends with the name of such a site or player. */
const MEDIA_APPS = /\b(YouTube|Vimeo|Netflix|Twitch|Spotify|VLC media player|mpv)\b/i

export async function resolveMeetingSource(meetings: NoticedMeeting[] = []): Promise<MeetingScreenAutoSource | null> {
  try {
    const pick = pickMeetingScreenSource({ meetings, ...(await readDesktop()) })
    log.info(`Meeting screen source: ${pick ? `${pick.kind} ${pick.source.id}` : 'none'}`)
    return pick
  } catch (error) {
    log.warn('Could not resolve a meeting screen source:', error)
    return null
  }
}

async function readDesktop(): Promise<Omit<Desktop, 'meetings'>> {
  const { displays } = getShell()
  const sources = await listSourcesOrScreens()
  const window = getMainWindow()
  return {
    sources: sources.map(({ id, name, displayId }) => ({ id, name, display_id: displayId ?? '' })),
    ownDisplayId: window && displays.matching(window.getBounds()).id,
    displayIds: displays.all().map(({ id }) => id),
  }
}

/** The window of a noticed meeting, else one titled like a meeting, else the screen that the application is on, else the first screen. */
function pickMeetingScreenSource({
  meetings,
  sources,
  ownDisplayId,
  displayIds,
}: Desktop): MeetingScreenAutoSource | null {
  const windows = sources.filter(({ id }) => id.startsWith('window:'))
  for (const meeting of meetings) {
    const source = meetingWindowFor(meeting, windows)
    if (source) return { kind: 'meeting-window', platform: meeting.platform, source }
  }
  for (const source of windows) {
    const platform = meetingPlatformOfTitle(source.name)
    if (platform) return { kind: 'meeting-window', platform, source }
  }
  const screens = sources.filter(({ id }) => id.startsWith('screen:'))
  const source = screens.find((screen) => screen.display_id === ownDisplayId) ?? screens[0]
  if (!source) return null
  const position = displayIds.indexOf(source.display_id)
  return { kind: 'screen', displayNumber: 1 + (position < 0 ? screens.indexOf(source) : position), source }
}

function meetingWindowFor(
  { platform, processName }: NoticedMeeting,
  windows: ScreenSourceLite[],
): ScreenSourceLite | undefined {
  const title = /^browser \((.+)\)$/s.exec(processName)?.[1]
  const byTitle =
    title &&
    (windows.find(({ name }) => name === title) ??
      windows.find(({ name }) => name.startsWith(title)) ??
      windows.find(({ name }) => name.includes(title)))
  return byTitle || windows.find(({ name }) => meetingPlatformOfTitle(name) === platform)
}

export function meetingPlatformOfTitle(title: string): MeetingScreenPlatform | null {
  for (const [pattern, platform] of BROWSER_MEETING_PATTERNS) {
    const match = pattern.exec(title)
    if (match) return MEDIA_APPS.test(title.slice(match.index + match[0].length)) ? null : platform
  }
  return null
}
