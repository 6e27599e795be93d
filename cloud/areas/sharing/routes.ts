import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { findUserByEmail, nameOfUser } from '@cloud/areas/account/users'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { deliverMail } from '@cloud/areas/mail/mail'
import { mailWords } from '@cloud/areas/mail/words'
import { isPrivate, requireOwnTranscript, requireTranscript } from '@cloud/areas/transcripts/access'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import { webUrlOf } from '@cloud/store/service-values'
import type { Store } from '@cloud/store/store'
import type { InviteReply, InviteStatus, LinkReply, SharingState } from '@shared/cloud/sharing'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { fillMainString } from '@shared/main-strings'
import { isEmail } from '@shared/text/email'
import type { Context } from 'hono'
import * as z from 'zod'
import { sharedPathOf } from './shared-page'
import { addRecipient, findLink, listRecipients, removeRecipient, removeRecipientByEmail, setLink } from './sharing'

const linkChange = { enabled: z.boolean(), requireAuth: z.boolean() }
const invitation = { emails: z.array(text(320, 1)).min(1).max(100) }

export const sharingRoutes = userRouter()
  .get('/transcripts/:id/sharing', (c) => {
    const { id } = requireOwnTranscript(c, c.req.param('id'))
    const link = findLink(c.var.store, id)
    const sharing: SharingState = {
      link_enabled: link?.enabled ?? false,
      link_require_auth: link?.requireAuth ?? true,
      link_url: link?.enabled ? urlOf(c.var.store, link.token) : null,
      recipients: listRecipients(c.var.store, id),
    }
    return c.json({ sharing })
  })

  .post('/transcripts/:id/sharing/link', async (c) => {
    const change = await readBody(c, linkChange)
    const { id } = requireShareable(requireOwnTranscript(c, c.req.param('id')))
    const { enabled, token } = setLink(c.var.store, id, change)
    return c.json<LinkReply>({
      success: true,
      link_enabled: enabled,
      link_url: enabled ? urlOf(c.var.store, token) : null,
    })
  })

  .post('/transcripts/:id/sharing/invite', async (c) => {
    const { emails } = await readBody(c, invitation)
    const transcript = requireShareable(requireOwnTranscript(c, c.req.param('id')))
    const addresses = [...new Set(emails.map(normalizeEmail))]
    const invalidEmails = addresses.filter((address) => !isEmail(address))
    const results = addresses
      .filter(isEmail)
      .map((email) => ({ email, status: invite(c, transcript, email) }) satisfies InviteReply['results'][number])
    const recipients = listRecipients(c.var.store, transcript.id)
    return c.json<InviteReply>({
      success: true,
      results,
      recipients,
      ...(invalidEmails.length > 0 && { invalidEmails }),
    })
  })

  .delete('/transcripts/:id/sharing/recipients/:recipientId', (c) => {
    const { id } = requireOwnTranscript(c, c.req.param('id'))
    if (!removeRecipient(c.var.store, id, c.req.param('recipientId'))) throw notFound('Recipient')
    return c.json({ success: true })
  })

  .delete('/transcripts/:id/sharing/remove-me', (c) => {
    const { id } = requireTranscript(c, c.req.param('id'))
    if (!removeRecipientByEmail(c.var.store, id, c.var.user.email)) throw notFound('Recipient')
    return c.json({ success: true })
  })

function urlOf(store: Store, token: string): string {
  return webUrlOf(store) + sharedPathOf(token)
}

/** Somebody with an account has the recording at once, anybody else when they have made one. */
function invite(c: Context<UserEnv>, { id, fileName }: TranscriptDetail, email: string): InviteStatus {
  const { store, user } = c.var
  if (email === user.email || !addRecipient(store, id, email)) return 'already_invited'
  const mail = mailWords.messages
  const hasAccount = Boolean(findUserByEmail(store, email)?.confirmed_at)
  deliverMail(store, {
    to: email,
    kind: `invitation:${id}`,
    subject: fillMainString(mail.invitedSubject, { name: nameOfUser(user) }),
    text: fillMainString(hasAccount ? mail.invitedText : mail.invitedNewText, { title: fileName }),
    linkLabel: hasAccount ? mail.lookAtMailbox : mail.createAccount,
    linkPath: hasAccount ? '/mailbox' : '/login?mode=signup',
  })
  return hasAccount ? 'auto_accepted' : 'invited'
}

function requireShareable(transcript: TranscriptDetail): TranscriptDetail {
  if (isPrivate(transcript)) throw new Refusal(403, 'PRIVATE', FAILURE_SENTENCES.recordingPrivateToShare)
  return transcript
}
