/** Building blocks for schemas. Pages load no schemas, so they don't import this file. */
import * as z from 'zod'
import { parseJson } from './json'

/** Reads stored or received JSON. Returns null when the text is missing, damaged or of another shape. */
export function parseJsonAs<Value>(schema: z.ZodType<Value>, text: string | null | undefined): Value | null {
  const result = schema.safeParse(parseJson(text))
  return result.success ? result.data : null
}

/** Like `partial()`, but a field that is invalid or undefined is left out instead of failing the whole object. */
export function lenientPartial<Schema extends z.ZodObject>({ shape }: Schema): z.ZodType<Partial<z.infer<Schema>>> {
  return z.looseObject({}).transform((object) => {
    const entries = Object.entries(shape).map(([key, field]) => [key, z.safeParse(field, object[key]).data])
    return Object.fromEntries(entries.filter(([, value]) => value !== undefined))
  })
}

/** A list that leaves out its invalid entries instead of failing as a whole. */
export function lenientArray<Entry>(entry: z.ZodType<Entry>): z.ZodType<Entry[]> {
  return z.array(z.unknown()).transform((values) => validEntries(entry, values))
}

export function validEntries<Entry>(entry: z.ZodType<Entry>, values: unknown[]): Entry[] {
  return values.flatMap((value) => {
    const result = entry.safeParse(value)
    return result.success ? [result.data] : []
  })
}
