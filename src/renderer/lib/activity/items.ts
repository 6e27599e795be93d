/** One row of the activity centre, and the buttons that a row can have. */

import { getT, type MessageKey } from '@renderer/lib/i18n'
import { activityWords } from './words'

export type ActivityKind =
  | 'recording'
  | 'save'
  | 'transcription'
  | 'post-processing'
  | 'upload'
  | 'transfer'
  | 'sync'
  | 'download'
  | 'update'
  | 'recovery'

export interface ActivityItem {
  /** The same for as long as the work lasts. */
  id: string
  kind: ActivityKind
  title: string
  subtitle?: string
  /** The progress line. */
  stage?: string
  /** For work that still runs but needs a look. */
  warning?: string
  /** `stopped` by the person, with some of it not done. */
  status: 'active' | 'waiting' | 'success' | 'stopped' | 'failed'
  progress?: number
  indeterminate?: boolean
  /** 0 for a source that keeps no time. */
  updatedAt: number
  children?: ActivityItem[]
  actions?: ActivityAction[]
  onClick?(): void
}

const ACTION_LABELS = {
  cancel: 'activityCancel',
  retry: 'activityRetry',
  dismiss: 'activityDismiss',
  restart: 'activityRestart',
  upload: 'activityUploadOriginal',
  pause: 'activityPause',
  resume: 'activityResume',
} as const

export interface ActivityAction {
  kind: keyof typeof ACTION_LABELS
  label: string
  run(): void
}

export function action(
  kind: ActivityAction['kind'],
  run: () => void,
  label: MessageKey<typeof activityWords> = ACTION_LABELS[kind],
): ActivityAction {
  return { kind, run, label: getT(activityWords).t(label) }
}

export function isFinished({ status }: ActivityItem): boolean {
  return status === 'failed' || status === 'stopped' || status === 'success'
}

export function summaryLabel(items: readonly ActivityItem[]): string {
  const { t } = getT(activityWords)
  const count = (wanted: ActivityItem['status']) =>
    items.flatMap((item) => item.children ?? item).filter(({ status }) => status === wanted).length
  if (count('active') > 0) return t('activitySummaryRunning', { count: count('active') })
  if (count('failed') > 0) return t('activitySummaryFailed', { count: count('failed') })
  if (count('waiting') > 0) return t('activitySummaryQueued', { count: count('waiting') })
  return t('activitySummary')
}
