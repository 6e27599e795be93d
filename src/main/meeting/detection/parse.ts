/** What the systems' own lists say of calls. Each list gives one meeting a platform, the first that it names. */

import { meetingPlatformOfTitle } from '@main/recording/capture/meeting-screen-source'
import type { MeetingScreenPlatform } from '@shared/recordings/meeting-screen-source'

export interface DetectedMeeting {
  platform: MeetingScreenPlatform
  /** Where it was seen: a program's name, `browser (TITLE)` or `mic (NAME)`. */
  processName: string
  /** It was not looked for again. */
  isRepeated?: boolean
}

type PlatformPattern = [pattern: RegExp, platform: MeetingScreenPlatform]

const MAX_NAME_LENGTH = 60

/**
 * Programs that run only during a call, without `.exe`. Chat programs run all day, so they are not here: the microphone
 * tells when they are in a call. Linux has no other list, so `noticedPlatforms` names the platforms of this one.
 */
const MEETING_PROCESS_MAP = new Map<string, MeetingScreenPlatform>([
  ['cpthost', 'zoom'],
  ['aomhost', 'zoom'],
  ['aomhost64', 'zoom'],
  ['atmgr', 'webex'],
  ['ciscowebex', 'webex'],
])

/** By the names that Windows gives the programs which have used the microphone. */
const MIC_PLATFORM_TOKENS: PlatformPattern[] = [
  [/msteams|(^|#)(ms-)?teams\.exe$/i, 'teams'],
  [/(^|#|\.)zoom(\.exe$|_|\.|video)/i, 'zoom'],
  [/webex|ciscocollab|(^|#)atmgr\.exe$/i, 'webex'],
  [/slack/i, 'slack'],
  [/discord/i, 'discord'],
]

const MAC_MIC_BUNDLE_TOKENS: PlatformPattern[] = [
  [/^us\.zoom\./i, 'zoom'],
  [/^com\.microsoft\.teams/i, 'teams'],
  [/^com\.(cisco\.)?webex|^cisco-systems\.spark/i, 'webex'],
  [/^com\.tinyspeck\.slackmacgap/i, 'slack'],
  [/^com\.hnc\.discord/i, 'discord'],
]
const MAC_BROWSER_BUNDLE =
  /^(com\.(google\.chrome|apple\.(safari|webkit)|microsoft\.edgemac|brave\.browser|vivaldi|operasoftware)|org\.(mozilla|chromium)|company\.thebrowser)/i
const MAC_BROWSER_OWNER = /^(google chrome|safari|firefox|microsoft edge|brave browser|vivaldi|opera|chromium|arc)\b/i
const MAC_APP_PATH_TOKENS: PlatformPattern[] = [
  [/\/CptHost$/i, 'zoom'],
  [/\/(Webex|Meeting Center)\.app\//i, 'webex'],
]
const OWN_BUNDLE = /^com\.quorvel\b/i

/** Lines that begin with a program's name, in quotes or alone. */
export function parseMeetingProcesses(text: string): DetectedMeeting[] {
  return firstOfEachPlatform(
    linesOf(text).map((line) => {
      const processName = /^"([^"]*)"|^[^\s"]+/.exec(line)?.slice(0, 2).findLast(Boolean) ?? ''
      const platform = MEETING_PROCESS_MAP.get(processName.toLowerCase().replace(/\.exe$/, ''))
      return platform && { platform, processName }
    }),
  )
}

/** PowerShell leaves the ending away, and may put a heading above its list. */
export function parsePowerShellProcesses(text: string): DetectedMeeting[] {
  const names = linesOf(text)
    .filter((line) => !/^(name|-+)$/i.test(line))
    .map((line) => `${line.replace(/\s.*$/, '').replace(/\.exe$/i, '')}.exe`)
  return parseMeetingProcesses(names.join('\n'))
}

export function parseBrowserMeetingTitles(text: string): DetectedMeeting[] {
  return firstOfEachPlatform(
    linesOf(text).map((title) => {
      const platform = meetingPlatformOfTitle(title)
      return platform && { platform, processName: described('browser', title) }
    }),
  )
}

/** Lines of a program's name, a tab, and when it last stopped using the microphone: 0 while it uses it. */
export function parseMicConsentSubkeys(text: string): DetectedMeeting[] {
  return firstOfEachPlatform(
    linesOf(text).map((line) => {
      const [, name = '', stoppedAt] = /^(.*)\t(.*)$/.exec(line) ?? []
      return stoppedAt?.trim() === '0' ? micMeeting(MIC_PLATFORM_TOKENS, name.trim()) : null
    }),
  )
}

interface MacMicActivity {
  /** Whether this macOS tells which processes use a microphone. */
  perProcessApi: boolean
  /** Null when it could not be read. */
  defaultInputRunning: boolean | null
  inputs: { pid: number; bundleId: string }[]
  windowTitles: { pid: number; owner: string; title: string }[]
}

/** What `native/mac-mic-activity` prints. Null for anything else, such as an error of the loader. */
export function parseMacMicActivity(text: string): MacMicActivity | null {
  const [version, ...records] = text.split(/\r?\n/)
  if (version?.trim() !== 'v1') return null
  const activity: MacMicActivity = { perProcessApi: false, defaultInputRunning: null, inputs: [], windowTitles: [] }
  for (const record of records) {
    const [kind, value = '', name = '', ...rest] = record.split('\t')
    const title = rest.join(' ').trim()
    if (kind === 'api') activity.perProcessApi = value.trim() === '1'
    else if (kind === 'device') activity.defaultInputRunning = { 1: true, 0: false }[value.trim()] ?? null
    else if (kind === 'input' && /^-?\d+$/.test(value)) {
      activity.inputs.push({ pid: Number(value), bundleId: name.trim() })
    } else if (kind === 'title' && title) {
      activity.windowTitles.push({ pid: Number(value), owner: name.trim(), title })
    }
  }
  return activity
}

/** `processPaths` lists the running programs, for a macOS that does not tell who uses the microphone. */
export function macMicActivityToMeetings(
  { perProcessApi, defaultInputRunning, inputs, windowTitles }: MacMicActivity,
  ownPids: ReadonlySet<number>,
  processPaths: string | null,
): DetectedMeeting[] {
  if (!perProcessApi) {
    const paths = defaultInputRunning ? linesOf(processPaths ?? '') : []
    return firstOfEachPlatform(
      paths.map((path) => {
        const platform = platformOf(MAC_APP_PATH_TOKENS, path)
        return platform && { platform, processName: described('mic', path.slice(path.lastIndexOf('/') + 1)) }
      }),
    )
  }
  const bundles = inputs.flatMap(({ pid, bundleId }) => (ownPids.has(pid) || OWN_BUNDLE.test(bundleId) ? [] : bundleId))
  const isBrowserListening = bundles.some((bundle) => MAC_BROWSER_BUNDLE.test(bundle))
  const titles = windowTitles.filter(({ owner }) => isBrowserListening && MAC_BROWSER_OWNER.test(owner))
  return firstOfEachPlatform([
    ...bundles.map((bundle) => micMeeting(MAC_MIC_BUNDLE_TOKENS, bundle)),
    ...parseBrowserMeetingTitles(titles.map(({ title }) => title).join('\n')),
  ])
}

export function firstOfEachPlatform(found: (DetectedMeeting | null | undefined)[]): DetectedMeeting[] {
  const meetings = new Map<string, DetectedMeeting>()
  for (const meeting of found) {
    if (meeting && !meetings.has(meeting.platform)) meetings.set(meeting.platform, meeting)
  }
  return [...meetings.values()]
}

function micMeeting(patterns: PlatformPattern[], name: string): DetectedMeeting | null {
  const platform = platformOf(patterns, name)
  return platform && { platform, processName: described('mic', name) }
}

function platformOf(patterns: PlatformPattern[], name: string): MeetingScreenPlatform | null {
  return patterns.find(([pattern]) => pattern.test(name))?.[1] ?? null
}

function described(where: 'browser' | 'mic', name: string): string {
  return `${where} (${name.slice(0, MAX_NAME_LENGTH)})`
}

function linesOf(text: string): string[] {
  return text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
}
