import { defineWords } from '@renderer/lib/i18n/define'

export const placeWords = defineWords('desktop', {
  sidebarPrompts: 'Prompts',
  sidebarRecord: 'Record',
  sidebarTranscribe: 'Transcribe',
  sidebarRecover: 'Recover recordings',
  v2AskTitle: 'Ask',
  v2ShellHome: 'Home',
  v2ShellCalendar: 'Calendar',
  v2ShellAsk: 'Ask',
  v2ShellAllRecordings: 'All recordings',
  v2ShellMeetings: 'Meetings',
  v2ShellImports: 'Uploads and links',
  v2ShellOnThisComputer: 'On this computer',
  v2ShellPeople: 'People',
  v2ShellSuggestions: 'Suggestions',
  v2ShellShared: 'Shared with me',
  v2ShellCollections: 'Collections',
  v2ShellSettings: 'Settings',
})
