import { isRecord } from '@shared/json'
import { badReply, readJsonWithLimit } from './client'

/** A read whose reply holds a list of rows under `field`. Anything else is a failure, never an empty list. */
export async function readList<Reply>(endpoint: string, field: keyof Reply): Promise<Reply> {
  const reply = await readJsonWithLimit<Reply>(endpoint)
  const rows = reply[field]
  if (!Array.isArray(rows) || !rows.every(isRecord)) throw badReply()
  return reply
}
