export const SUMMARY_STYLES = [
  'auto',
  'meeting_notes',
  'action_items',
  'study_notes',
  'conversation',
  'interview',
  'brief',
] as const

export type SummaryStyle = (typeof SUMMARY_STYLES)[number]

/** This computer's copy of the account's style, for summaries that are written without a network. */
export const SUMMARY_STYLE_SETTING = 'summary_style'

export function isSummaryStyle(value: unknown): value is SummaryStyle {
  return SUMMARY_STYLES.some((style) => style === value)
}

export function summaryStyleOf(value: unknown): SummaryStyle {
  return isSummaryStyle(value) ? value : 'auto'
}
