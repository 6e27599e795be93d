/** `GET /support/unread-count`: replies of the support team that the person has not read. */
export interface SupportUnreadReply {
  count: number
}
