import { isRecord } from '@shared/json'
import { APIError } from './api-error'

/** A reply that does not repeat the change is a failure, whatever its status. It may say more than was sent. */
export function confirmed<Reply>(reply: Reply, change: object): Reply {
  if (!repeats(reply, change)) throw new APIError('The service did not confirm the change', 200, 'NOT_CONFIRMED')
  return reply
}

function repeats(received: unknown, sent: unknown): boolean {
  if (!isRecord(sent)) return JSON.stringify(received) === JSON.stringify(sent)
  return (
    isRecord(received) &&
    Object.entries(sent).every(([field, value]) => value === undefined || repeats(received[field], value))
  )
}
