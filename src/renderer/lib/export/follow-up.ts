/** The e-mail after a meeting. It is only drafted: the person's own mail program sends it. */
import { getT } from '@renderer/lib/i18n'
import { startOfDetail } from '@renderer/lib/library/recording-start'
import { actionItemOwner } from '@renderer/lib/reader/action-items'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { ActionItem } from '@shared/cloud/transcripts'
import { keptLength, type TranscriptContentForExport } from '@shared/export/content'
import { attendeeAddress, peopleAttendees } from '@shared/speakers/attendees'
import { normaliseActionItemOwner } from '@shared/summary/action-items'
import { splitSummary } from '@shared/summary/shown/split-summary'
import { printable } from '@shared/text/printable'
import type { Seconds } from '@shared/time/durations'
import { buildDesktopEmailRecap, type EmailRecap } from './email-recap'
import { exportWords } from './words'

export interface ShareRecapData {
  title: string
  date?: string | null
  durationSec?: Seconds | null
  recap?: string | null
  summaryMarkdown?: string | null
  actionItems: Pick<ActionItem, 'action' | 'owner' | 'due'>[]
  /** As stored, for when there are no parsed items. */
  actionItemsMarkdown?: string | null
  /** Only of a recording that is shared. */
  link?: string | null
}

export interface FollowUpData extends ShareRecapData {
  decisions?: string[]
}

export interface FollowUpEmail extends EmailRecap {
  subject: string
}

interface FollowUpPlan {
  url: string
  /** The draft has no room for the body, which the person pastes from the clipboard. */
  copyBody: boolean
}

/** Windows passes no more than about 2,000 characters on to a mail program. */
export const MAILTO_MAX_LENGTH = 1900

export function followUpDataOf({ title, detail }: OpenRecording): FollowUpData {
  return {
    title,
    date: startOfDetail(detail)?.toISOString(),
    durationSec: keptLength(detail),
    recap: detail.oneLinerSummary,
    summaryMarkdown: detail.summaryMarkdown,
    decisions: splitSummary(detail.summaryMarkdown).decisions,
    actionItems: detail.actionItems.map((item) => ({ ...item, owner: actionItemOwner(item.owner, detail.speakers) })),
  }
}

export function shareRecapSource(data: ShareRecapData): TranscriptContentForExport {
  const { title, date, durationSec, recap, summaryMarkdown, actionItems, actionItemsMarkdown, link } = data
  return {
    title,
    date,
    duration: durationSec && durationSec > 0 ? durationSec : undefined,
    recap,
    summary: summaryMarkdown,
    actions: (actionItems.length > 0 ? actionItemsRecapMarkdown(actionItems) : actionItemsMarkdown) || undefined,
    link: link || undefined,
    segments: [],
  }
}

/** Writes `- **Owner**: action | Due: date`. */
export function actionItemsRecapMarkdown(items: ShareRecapData['actionItems']): string {
  return items
    .flatMap((item) => {
      const action = item.action
        .replace(/\s*\|\s*/g, ', ')
        .replace(/\s+/g, ' ')
        .trim()
      const owner = (item.owner ?? '').replaceAll('*', '').trim()
      const due = (item.due ?? '').replaceAll('|', ' ').trim()
      if (!action) return []
      return `- ${isSomebody(owner) ? `**${owner}**: ` : ''}${action}${due && ` | Due: ${due}`}`
    })
    .join('\n')
}

export function attendeeEmails(attendees: readonly string[], ownEmail?: string | null): string[] {
  const own = ownEmail?.trim().toLowerCase()
  const found = peopleAttendees(attendees).flatMap((attendee) => attendeeAddress(attendee) ?? [])
  return [...new Set(found)].filter((address) => address !== own)
}

export function buildFollowUpEmail({ summaryMarkdown: _, ...data }: FollowUpData): FollowUpEmail {
  const { t } = getT(exportWords)
  const intro = t('followUpThanks')
  const recap = buildDesktopEmailRecap({ ...shareRecapSource(data), intro, decisions: data.decisions })
  return { ...recap, subject: t('followUpSubject', { title: data.title.trim() || t('txExportDefaultTitle') }) }
}

/** When all of it is too long for a link, the body goes first and the addresses second. */
export function planFollowUp({ subject, text }: FollowUpEmail, addresses: readonly string[]): FollowUpPlan {
  const whole = mailtoLink(addresses, { subject, body: text })
  if (whole.length <= MAILTO_MAX_LENGTH) return { url: whole, copyBody: false }
  const addressed = mailtoLink(addresses, { subject })
  return { url: addressed.length <= MAILTO_MAX_LENGTH ? addressed : mailtoLink([], { subject }), copyBody: true }
}

/** Mail programs take a plus for a plus, and a line break only in its long form. */
function mailtoLink(addresses: readonly string[], fields: Record<string, string>): string {
  const to = addresses.map((address) => address.split('@').map(encodeURIComponent).join('@'))
  const query = Object.entries(fields).map(
    ([name, value]) => `${name}=${encodeURIComponent(printable(value).replaceAll('\n', '\r\n'))}`,
  )
  return `mailto:${to.join(',')}?${query.join('&')}`
}

/** "Speaker A" is somebody, "Unassigned" is not. */
function isSomebody(owner: string): boolean {
  return owner !== '' && (normaliseActionItemOwner(owner) !== '' || /^speaker\b/i.test(owner))
}
