/**
 * Holds the summary styles in one list, takes their type from it, and reads any value outside it
 * as `auto`.
 */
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

function isSummaryStyle(value: unknown): value is SummaryStyle {
  return SUMMARY_STYLES.some((style) => style === value)
}

export function summaryStyleOf(value: unknown): SummaryStyle {
  return isSummaryStyle(value) ? value : 'auto'
}
