import { isRecord } from '@shared/json'
import { APIError } from './api-error'

/** The service answered, and yet did not confirm what was asked of it. */
export class NotConfirmedError extends APIError {
  override name = 'NotConfirmedError'

  constructor(message = 'The service did not confirm the change') {
    super(message, 200, 'NOT_CONFIRMED')
  }
}

/** A reply that does not repeat the change is a failure, whatever its status. It may say more than was sent. */
export function confirmed<Reply>(reply: Reply, change: object, message?: string): Reply {
  if (!repeats(reply, change)) throw new NotConfirmedError(message)
  return reply
}

function repeats(received: unknown, sent: unknown): boolean {
  if (!isRecord(sent)) return JSON.stringify(received) === JSON.stringify(sent)
  return (
    isRecord(received) &&
    Object.entries(sent).every(([field, value]) => value === undefined || repeats(received[field], value))
  )
}
