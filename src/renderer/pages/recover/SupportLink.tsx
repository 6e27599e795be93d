/*
 * Links to the support page and carries a prepared ticket about missing recordings in the route
 * state, so the session ids do not show in the address. An empty list is accepted.
 */
import { missingRecordingTicket, SUPPORT_ROUTE, type SupportRouteState } from '@renderer/lib/support/support-link'
import type { ReactNode } from 'react'
import { Link } from 'react-router'

export const INLINE_LINK_CLASSES = 'rounded-mark font-label text-acctx underline-offset-3 hover:underline'

export function SupportLink({ sessionIds, children }: { sessionIds: string[]; children: ReactNode }) {
  const state: SupportRouteState = { newTicket: missingRecordingTicket(sessionIds) }
  return (
    <Link to={SUPPORT_ROUTE} state={state} className={INLINE_LINK_CLASSES}>
      {children}
    </Link>
  )
}
