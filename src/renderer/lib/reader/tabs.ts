import type { ReaderTab } from './page'

/** As links from notifications and from earlier versions name the tabs. */
const TAB_BY_PARAM: Record<string, ReaderTab> = {
  summary: 'summary',
  transcript: 'transcript',
  original: 'transcript',
  translated: 'transcript',
  'action-items': 'action-items',
  action_items: 'action-items',
  actions: 'action-items',
  notes: 'notes',
  screenshots: 'screenshots',
  chat: 'chat',
}

export function tabFromParam(param: unknown): ReaderTab | null {
  return typeof param === 'string' ? (TAB_BY_PARAM[param.toLowerCase()] ?? null) : null
}

/** Notes count only where the recording has a tab for them. */
export function pickSmartDefaultTab(notes: string | null | undefined, summary: string | null | undefined): ReaderTab {
  if (summary?.trim()) return 'summary'
  return notes?.trim() ? 'notes' : 'transcript'
}
