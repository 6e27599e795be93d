import { getMainStringsLocale } from '@main/strings'
import { PAGE_TICKETS_PATH } from '@shared/cloud/sign-in'
import * as z from 'zod'
import { getCloudLocation } from './addresses'
import { requestCloudAnonymously } from './client'

const ticketReply = z.object({ ticket: z.string() })

/**
 * Adds the ticket that a page of the service on this computer needs, and the language; other addresses are returned as they are.
 * Rejects while the service is down, when somebody else could be listening on its plain port.
 */
export async function withPageTicket(address: string): Promise<string> {
  const { webUrl, secret } = getCloudLocation()
  const url = new URL(address)
  if (!secret || url.origin !== webUrl) return address
  const reply = await requestCloudAnonymously(PAGE_TICKETS_PATH, { method: 'POST', body: { secret } })
  url.searchParams.set('ticket', ticketReply.parse(reply).ticket)
  url.searchParams.set('lang', getMainStringsLocale())
  return url.href
}
