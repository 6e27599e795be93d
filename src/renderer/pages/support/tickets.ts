/** How a question is shown, and how it is sent. */

import { formatAgo, formatDate } from '@renderer/lib/dates'
import { getT, type MessageKey, type Translator } from '@renderer/lib/i18n'
import { changeDraft, dropDraft } from '@renderer/lib/session/drafts'
import { createSupportTicket, getAttachmentUploadUrl, replySupportTicket } from '@renderer/lib/support/requests'
import type { NewTicket } from '@renderer/lib/support/support-link'
import { uploadAttachmentToR2 } from '@renderer/lib/upload/requests'
import type { AttachmentMeta, TicketCategory, TicketStatus } from '@shared/cloud/support'
import { DAY, MINUTE } from '@shared/time/durations'
import { Bug, CircleQuestionMark, Ellipsis, Lightbulb, type LucideIcon, Megaphone } from 'lucide-react'
import { supportWords } from './words'

type Words = Translator<typeof supportWords>
type Key = MessageKey<typeof supportWords>

const CATEGORY_LABELS: Record<TicketCategory, Key> = {
  bug: 'supportCategoryBug',
  suggestion: 'supportCategorySuggestion',
  question: 'supportCategoryQuestion',
  announcement: 'supportCategoryAnnouncement',
  other: 'supportCategoryOther',
}

const CATEGORY_ICONS: Record<TicketCategory, LucideIcon> = {
  bug: Bug,
  suggestion: Lightbulb,
  question: CircleQuestionMark,
  announcement: Megaphone,
  other: Ellipsis,
}

const STATUS_LABELS: Record<TicketStatus, { labelKey: Key; className: string }> = {
  open: { labelKey: 'supportStatusOpen', className: 'text-tx2' },
  answered: { labelKey: 'supportStatusAnswered', className: 'text-ok' },
  solved: { labelKey: 'supportStatusSolved', className: 'text-tx3' },
}

/** What a newer service has added is shown by its own name. */
export function categoryLabel(category: string, { t }: Words): string {
  return isKeyOf(CATEGORY_LABELS, category) ? t(CATEGORY_LABELS[category]) : category
}

export const categoryIcon = (category: string) => CATEGORY_ICONS[isKeyOf(CATEGORY_ICONS, category) ? category : 'other']
export const statusLabel = (status: string) => STATUS_LABELS[isKeyOf(STATUS_LABELS, status) ? status : 'open']

function isKeyOf<Table extends object>(table: Table, key: string): key is Extract<keyof Table, string> {
  return Object.hasOwn(table, key)
}

/** Within a week how long ago it was, and the date after that. */
export function formatTimeAgo(time: string, { t, locale }: Words, now: number): string {
  const age = now - Date.parse(time)
  if (age < MINUTE) return t('supportTimeJustNow')
  return age < 7 * DAY ? formatAgo(age, locale, 'short') : formatDate(time, 'date', locale)
}

export interface TicketDraft extends NewTicket {
  files: File[]
}

export const EMPTY_TICKET: TicketDraft = { subject: '', category: 'question', content: '', files: [] }
export const replyKey = (ticketId: string) => `reply ${ticketId}`

/** The files follow in a message of their own. Where that fails they wait in the reply box, as the ticket exists by then. */
export async function sendTicket(key: string, draft: TicketDraft): Promise<{ id: string; hasFilesLeft: boolean }> {
  const { files, ...ticket } = draft
  const { id } = (await createSupportTicket(ticket)).ticket
  dropDraft(key, draft)
  try {
    if (files.length > 0) await sendReply(id, { content: '', files })
    return { id, hasFilesLeft: false }
  } catch (error) {
    console.warn('[Support] the files of a new ticket were not sent:', error)
    changeDraft(replyKey(id), EMPTY_TICKET, (latest) => ({ files: [...latest.files, ...files] }))
    return { id, hasFilesLeft: true }
  }
}

export async function sendReply(
  ticketId: string,
  { content, files }: Pick<TicketDraft, 'content' | 'files'>,
): Promise<void> {
  const attachments = await Promise.all(files.map((file) => uploadFile(ticketId, file)))
  await replySupportTicket(ticketId, {
    content: content.trim() || getT(supportWords).t('supportAttachedFiles'),
    attachments: attachments.length > 0 ? attachments : undefined,
  })
  // Large files take a while, and whoever has come back to the ticket may be writing the next reply.
  changeDraft(replyKey(ticketId), EMPTY_TICKET, (latest) => ({
    content: latest.content === content ? '' : latest.content,
    files: latest.files.filter((file) => !files.includes(file)),
  }))
}

async function uploadFile(ticketId: string, file: File): Promise<AttachmentMeta> {
  const contentType = file.type || 'application/octet-stream'
  const meta = { filename: file.name, contentType, sizeBytes: file.size }
  const { uploadUrl, key } = await getAttachmentUploadUrl(ticketId, meta)
  await uploadAttachmentToR2(uploadUrl, file.slice(0, file.size, contentType))
  return { ...meta, key }
}
