/** Readers of JSON columns and of the cloud's objects. What is missing or damaged reads as empty. */

import { isNonEmptyText, isRecord } from '@shared/json'
import { parseJsonAs, validEntries } from '@shared/schemas'
import * as z from 'zod'

const anyList = z.array(z.unknown())
const anyRecord = z.custom<Record<string, unknown>>(isRecord)

export function parseList(text: string | null | undefined): unknown[] {
  return parseJsonAs(anyList, text) ?? []
}

/** The entries of a stored list that fit `entry`. */
export function parseListOf<Entry>(entry: z.ZodType<Entry>, text: string | null | undefined): Entry[] {
  return validEntries(entry, parseList(text))
}

export function parseRecord(text: string | null | undefined): Record<string, unknown> | null {
  return parseJsonAs(anyRecord, text)
}

export function firstText(...candidates: unknown[]): string | null {
  return candidates.find(isNonEmptyText) ?? null
}
