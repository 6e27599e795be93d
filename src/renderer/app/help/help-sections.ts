/*
 * Picks the help content and its title key for an address. An open meeting is looked at first,
 * then the table of paths, then the settings section in the query, and the general help center
 * takes what is left, so a caller gets a section for an unknown path, too.
 */
import {
  aiChatHelp,
  calendarHelp,
  helpCenterHelp,
  integrationsHelp,
  meetingModeHelp,
  promptsHelp,
  recordHelp,
  screenEditorHelp,
  supportHelp,
  transcribeHubHelp,
  transcriptsHelp,
} from '@renderer/components/help/sections'
import { isUnder } from '@renderer/lib/navigation/paths'

/** The first whose paths hold the page is its help. */
const SECTIONS = [
  { paths: ['/transcripts', '/transcript'], content: transcriptsHelp, titleKey: 'sidebarTranscripts' },
  { paths: ['/ask/prompts'], content: promptsHelp, titleKey: 'sidebarPrompts' },
  { paths: ['/ask'], content: aiChatHelp, titleKey: 'v2AskTitle' },
  { paths: ['/calendar'], content: calendarHelp, titleKey: 'sidebarCalendar' },
  { paths: ['/record'], content: recordHelp, titleKey: 'sidebarRecord' },
  { paths: ['/screen-editor'], content: screenEditorHelp, titleKey: 'helpScreenTitle' },
  { paths: ['/upload'], content: transcribeHubHelp, titleKey: 'sidebarTranscribe' },
  { paths: ['/support'], content: supportHelp, titleKey: 'helpSupportTitle' },
] as const

/** A meeting takes the place of the page from which it was started. */
export function helpSectionFor(path: string, search: string, isMeetingOpen = false) {
  // Has to come before the table, whose own entry for '/record' would otherwise answer with the
  // help for recording.
  if (isMeetingOpen && isUnder(path, '/record')) {
    return { content: meetingModeHelp, titleKey: 'helpMeetingTitle' } as const
  }
  // Order decides here: '/ask/prompts' stands before '/ask', which would otherwise take the
  // prompts page as well.
  const section = SECTIONS.find(({ paths }) => isUnder(path, ...paths))
  if (section) return section
  const isConnectedApps = isUnder(path, '/settings') && new URLSearchParams(search).get('section') === 'connected'
  return { content: isConnectedApps ? integrationsHelp : helpCenterHelp, titleKey: 'v2ShellHelp' } as const
}
