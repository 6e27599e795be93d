import { getT, type MessageKey } from '@renderer/lib/i18n'
import { relayWords } from './words'

/** A socket that broke without a close frame. */
export const CONNECTION_LOST = 1006
export const NORMAL_CLOSE = 1000
const SESSION_ENDED = 3005

/** A restart of the server or a gap in the network: these reconnect, and the recording goes on. */
export const RECOVERABLE_CLOSE_CODES: ReadonlySet<number> = new Set([1001, CONNECTION_LOST, 1011, 1012, 1013])

/** The first row that fits counts. */
const MESSAGES: [code: number, reasonContains: string, key: MessageKey<typeof relayWords>][] = [
  [SESSION_ENDED, 'Maximum session duration', 'streamCloseMaxDuration'],
  [SESSION_ENDED, 'Inactivity', 'streamCloseInactivity'],
  [SESSION_ENDED, 'expired', 'streamCloseExpired'],
  [1008, 'rate', 'streamCloseTooMany'],
  [1008, 'API', 'streamCloseAuth'],
  [1008, '', 'streamCloseAccessDenied'],
  [NORMAL_CLOSE, '', 'streamCloseNormal'],
  [1001, '', 'streamCloseServerDisconnected'],
  [1002, '', 'streamCloseError'],
  [1003, '', 'streamCloseError'],
  [CONNECTION_LOST, '', 'streamCloseLostCheck'],
  [1011, '', 'streamCloseServerError'],
  [1012, '', 'streamCloseUnavailable'],
  [1013, '', 'streamCloseUnavailable'],
]

export function getCloseErrorMessage(code: number, reason: string): string {
  const { t } = getT(relayWords)
  const row = MESSAGES.find(([rowCode, text]) => rowCode === code && reason.includes(text))
  if (row) return t(row[2])
  return reason || t(code === SESSION_ENDED ? 'streamCloseSessionEnded' : 'streamCloseLost')
}
