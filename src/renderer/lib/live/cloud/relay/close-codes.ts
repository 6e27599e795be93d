/*
 * Turns the close code and reason of a relay socket into the sentence shown to the user, and
 * separately tells which codes allow a reconnect. The two answers are independent: a recoverable
 * code also has message rows, needed when the first connection fails.
 */
import { getT, type MessageKey } from '@renderer/lib/i18n'
import { CloseCode } from '@shared/cloud/relay'
import { relayWords } from './words'

/** A restart of the server or a gap in the network: these reconnect, and the recording goes on. */
export const RECOVERABLE_CLOSE_CODES: ReadonlySet<number> = new Set([
  CloseCode.goingAway,
  CloseCode.connectionLost,
  CloseCode.serverError,
  CloseCode.serviceRestart,
  CloseCode.tryAgainLater,
])

/** The first row that fits counts. */
const MESSAGES: [code: number, reasonContains: string, key: MessageKey<typeof relayWords>][] = [
  [CloseCode.sessionEnded, 'Maximum session duration', 'streamCloseMaxDuration'],
  [CloseCode.sessionEnded, 'Inactivity', 'streamCloseInactivity'],
  [CloseCode.sessionEnded, 'expired', 'streamCloseExpired'],
  [CloseCode.policyViolation, 'rate', 'streamCloseTooMany'],
  [CloseCode.policyViolation, 'API', 'streamCloseAuth'],
  [CloseCode.policyViolation, '', 'streamCloseAccessDenied'],
  [CloseCode.normal, '', 'streamCloseNormal'],
  [CloseCode.goingAway, '', 'streamCloseServerDisconnected'],
  [CloseCode.protocolError, '', 'streamCloseError'],
  [CloseCode.unsupportedData, '', 'streamCloseError'],
  [CloseCode.connectionLost, '', 'streamCloseLostCheck'],
  [CloseCode.serverError, '', 'streamCloseServerError'],
  [CloseCode.serviceRestart, '', 'streamCloseUnavailable'],
  [CloseCode.tryAgainLater, '', 'streamCloseUnavailable'],
]

export function getCloseErrorMessage(code: number, reason: string): string {
  const { t } = getT(relayWords)
  // Order decides between rows of one code: a `policyViolation` reason with both 'rate' and 'API'
  // in it gives `streamCloseTooMany`. The match is case-sensitive.
  const row = MESSAGES.find(([rowCode, text]) => rowCode === code && reason.includes(text))
  if (row) return t(row[2])
  // A `sessionEnded` reason such as 'quota' fits no row, so it is shown as it came, untranslated.
  // The generic sentences serve only when there is no reason.
  return reason || t(code === CloseCode.sessionEnded ? 'streamCloseSessionEnded' : 'streamCloseLost')
}
