import { isUnder } from '@renderer/lib/navigation/paths'

/** Words of the `desktop` namespace. Help for a page that is not built yet says so. */
const HELP_CONTENTS = {
  transcripts: {
    whatItDoes: 'helpTranscriptsWhatItDoes',
    tips: ['helpTranscriptsTipViews', 'helpTranscriptsTipOffline', 'helpCenterTipSearch'],
  },
  helpCenter: {
    whatItDoes: 'helpCenterWhatItDoes',
    tips: ['helpCenterTipSearch', 'helpCenterTipSettings', 'helpCenterTipClose'],
  },
  prompts: { whatItDoes: 'helpPromptsWhatItDoes', tips: ['helpPanelOnItsWay'] },
  aiChat: { whatItDoes: 'helpAiChatWhatItDoes', tips: ['helpPanelOnItsWay'] },
  calendar: { whatItDoes: 'helpCalendarWhatItDoes', tips: ['helpPanelOnItsWay'] },
  record: { whatItDoes: 'helpRecordWhatItDoes', tips: ['helpRecordTipEngine', 'helpRecordTipShortcut'] },
  screenEditor: {
    whatItDoes: 'helpScreenWhatItDoes',
    tips: ['helpScreenTipTrim', 'helpScreenTipShots', 'helpScreenTipSend', 'helpScreenTipKeys'],
  },
  transcribeHub: { whatItDoes: 'helpTranscribeWhatItDoes', tips: ['helpPanelOnItsWay'] },
  integrations: { whatItDoes: 'helpIntegrationsWhatItDoes', tips: ['helpPanelOnItsWay'] },
} as const

/** The first whose paths hold the page is its help. */
const SECTIONS = [
  { paths: ['/transcripts', '/transcript'], content: HELP_CONTENTS.transcripts, titleKey: 'sidebarTranscripts' },
  { paths: ['/ask/prompts'], content: HELP_CONTENTS.prompts, titleKey: 'sidebarPrompts' },
  { paths: ['/ask'], content: HELP_CONTENTS.aiChat, titleKey: 'v2AskTitle' },
  { paths: ['/calendar'], content: HELP_CONTENTS.calendar, titleKey: 'sidebarCalendar' },
  { paths: ['/record'], content: HELP_CONTENTS.record, titleKey: 'sidebarRecord' },
  { paths: ['/screen-editor'], content: HELP_CONTENTS.screenEditor, titleKey: 'helpScreenTitle' },
  { paths: ['/upload'], content: HELP_CONTENTS.transcribeHub, titleKey: 'sidebarTranscribe' },
] as const

export function helpSectionFor(path: string, search: string) {
  const section = SECTIONS.find(({ paths }) => isUnder(path, ...paths))
  if (section) return section
  const isConnectedApps = isUnder(path, '/settings') && new URLSearchParams(search).get('section') === 'connected'
  return { content: HELP_CONTENTS[isConnectedApps ? 'integrations' : 'helpCenter'], titleKey: 'v2ShellHelp' } as const
}
