import type { OpenRecording } from './open-recording'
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

/** The first tab with something written. */
export function pickSmartDefaultTab({ detail, fallback }: Pick<OpenRecording, 'detail' | 'fallback'>): ReaderTab {
  if (detail.summaryMarkdown?.trim()) return 'summary'
  const localNotes = [fallback?.originalContent, fallback?.enhancedContent].some((text) => text?.trim())
  return detail.hasNotes || localNotes ? 'notes' : 'transcript'
}
