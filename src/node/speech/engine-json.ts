/** Lenient reading of the JSON that whisper's programs write. */
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

/** Returns null for a text that does not fit. */
export function parseEngineJson<Output>(schema: z.ZodType<Output>, json: string): Output | null {
  // `whisper-cli` does not escape control characters.
  return parseJsonAs(schema, json.replace(/\p{Cc}/gu, ' '))
}

/** A list without the items that do not fit; empty when there is no list. */
export function listOf<Item>(item: z.ZodType<Item>): z.ZodType<Item[]> {
  return z
    .array(item.nullable().catch(null))
    .catch([])
    .transform((items) => items.filter((entry) => entry !== null))
}
