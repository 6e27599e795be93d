/** Readers of JSON columns. A damaged value reads as empty, so that one row can't fail a whole list. */
import { lenientArray, parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

/** Returns a reader of stored lists, which leaves out the entries that don't fit `entry`. */
export function storedListOf<Entry>(entry: z.ZodType<Entry>): (text: string) => Entry[] {
  const list = lenientArray(entry)
  return (text) => parseJsonAs(list, text) ?? []
}

export const parseTexts = storedListOf(z.string())

const record = z.record(z.string(), z.unknown())

export function parseRecord(text: string | undefined): Record<string, unknown> {
  return parseJsonAs(record, text) ?? {}
}
