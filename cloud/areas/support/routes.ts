/*
 * Answers the HTTP calls for support: tickets with their replies and files, and the articles of
 * the knowledge base. Calls about one ticket or article first go through `requireTicket` or
 * `requireArticle`, which end the request with a refusal when nothing is found. A file takes three
 * steps: a call that records it for a ticket and returns an upload address, the upload itself, and
 * a reply that names its key. The ticket and article functions do the storing and searching, and
 * the user they work for comes from the request's context.
 */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { objectReadUrl, objectWriteUrl } from '@cloud/areas/storage/addresses'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { readBody, readCount, readQuery, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import { getWords } from '@cloud/pages/words'
import {
  type AttachmentUpload,
  type KBArticle,
  type KBArticlesReply,
  LARGEST_ATTACHMENT_BYTES,
  MOST_ATTACHMENTS,
  type SupportConversation,
  type SupportTicketsReply,
  type SupportUnreadReply,
  TICKET_CATEGORIES,
  TICKET_STATUSES,
} from '@shared/cloud/support'
import type { Context } from 'hono'
import * as z from 'zod'
import { articleWords, findArticles, getArticle, rateArticle } from './articles'
import {
  countUnreadReplies,
  getAttachment,
  getTicket,
  insertAttachment,
  insertMessage,
  insertTicket,
  listMessages,
  listTickets,
  markRepliesRead,
} from './tickets'

type SupportContext = Context<UserEnv>

const message = text(50_000, 1)

export function supportRoutes(storage: ObjectStorage) {
  return userRouter()
    .get('/support/unread-count', (c) =>
      c.json<SupportUnreadReply>({ count: countUnreadReplies(c.var.store, c.var.user.id) }),
    )

    .get('/support/tickets', (c) => {
      const status = readQuery(c, 'status', z.enum(TICKET_STATUSES).optional())
      // Counts that were not given stay undefined here; `listTickets` then takes page 1 and a
      // limit of 100.
      const filter = { status, page: readCount(c, 'page'), limit: readCount(c, 'limit') }
      // This service runs on the person's own computer: nobody reads along.
      return c.json<SupportTicketsReply>({
        tickets: listTickets(c.var.store, c.var.user.id, filter),
        isAnswered: false,
      })
    })

    .post('/support/tickets', async (c) => {
      const ticket = await readBody(c, {
        subject: text(300, 1),
        category: z.enum(TICKET_CATEGORIES),
        content: message,
      })
      const id = insertTicket(c.var.store, c.var.user.id, ticket)
      // Reads the row back, because the ticket's number and the values computed from its messages
      // are not known from the input.
      return c.json({ ticket: requireTicket(c, id) })
    })

    .get('/support/tickets/:id', (c) => {
      // `listMessages` filters by ticket alone, so the ticket must first be found for this user.
      const ticket = requireTicket(c, c.req.param('id'))
      return c.json<SupportConversation>({ ticket, messages: listMessages(c.var.store, ticket.id) })
    })

    .post('/support/tickets/:id/replies', async (c) => {
      const ticket = requireTicket(c, c.req.param('id'))
      const { content, attachments = [] } = await readBody(c, {
        content: message,
        attachments: z
          .array(z.object({ key: text(100, 1) }))
          .max(MOST_ATTACHMENTS)
          .optional(),
      })
      const keys = attachments.map(({ key }) => key)
      // All keys are checked before the message is written, so that a bad one leaves no half-sent
      // reply. A key that is unknown or another user's gives no file, and undefined never equals
      // the ticket's id, so it is refused here too.
      for (const key of keys) {
        const file = getAttachment(c.var.store, c.var.user.id, key)
        if (file?.ticketId !== ticket.id || file.isSent) throw invalid('An attachment was not uploaded for this reply')
        // The row exists from the moment the address was handed out, so only the storage can tell
        // whether the file came.
        if ((await storage.sizeOf(key)) === null) throw invalid(`${file.filename} has not arrived`)
      }
      insertMessage(c.var.store, ticket.id, { content, attachments: keys })
      return c.json({ success: true })
    })

    .post('/support/tickets/:id/read', (c) => {
      markRepliesRead(c.var.store, requireTicket(c, c.req.param('id')).id)
      return c.json({ success: true })
    })

    .post('/support/attachments/upload-url', async (c) => {
      const { ticketId, ...file } = await readBody(c, {
        ticketId: text(100, 1),
        filename: text(300, 1),
        contentType: text(200, 1),
        sizeBytes: z.number().int().min(0).max(LARGEST_ATTACHMENT_BYTES, 'is more than a file may have'),
      })
      const ticket = requireTicket(c, ticketId)
      const key = storage.newKey(file.filename)
      // The row has no message yet. It gets one when a reply names this key, and until then
      // `listMessages` leaves the file out.
      insertAttachment(c.var.store, ticket.id, { ...file, key })
      return c.json<AttachmentUpload>({ uploadUrl: objectWriteUrl(c, key, file.contentType, file.sizeBytes), key })
    })

    .get('/support/attachments/download-url', (c) => {
      const file = getAttachment(c.var.store, c.var.user.id, readQuery(c, 'key', text(100, 1)))
      if (!file) throw notFound('Attachment')
      return c.json({ downloadUrl: objectReadUrl(c, file.key, file.contentType) })
    })

    .get('/support/knowledge-base', (c) => {
      const { search, category } = c.req.query()
      const found = findArticles(getWords(c, articleWords).t, { search, category })
      // Without a limit, one page holds everything found. With 25 articles found, page 2 and limit
      // 10 give the indexes 10 to 19, while `total` stays 25.
      const [page, limit] = [readCount(c, 'page') ?? 1, readCount(c, 'limit') ?? found.length]
      return c.json<KBArticlesReply>({ articles: found.slice((page - 1) * limit, page * limit), total: found.length })
    })

    .get('/support/knowledge-base/:id', (c) => c.json({ article: requireArticle(c, c.req.param('id')) }))

    .post('/support/knowledge-base/:id/rate', async (c) => {
      const { helpful } = await readBody(c, { helpful: z.boolean() })
      // The article is looked up before the rating is stored, so an unknown id ends in a refusal
      // and leaves no row.
      rateArticle(c.var.store, c.var.user.id, requireArticle(c, c.req.param('id')).id, helpful)
      return c.json({ success: true })
    })
}

function requireTicket(c: SupportContext, id: string) {
  const ticket = getTicket(c.var.store, c.var.user.id, id)
  if (!ticket) throw notFound('Ticket')
  return ticket
}

function requireArticle(c: SupportContext, id: string): KBArticle {
  const article = getArticle(getWords(c, articleWords).t, id)
  if (!article) throw notFound('Article')
  return article
}
