/** Reads a request with `zod` schemas. What does not fit is refused with a text that names the field. */
import { parseJson } from '@shared/json'
import type { Context } from 'hono'
import * as z from 'zod'
import { invalid } from './refusal'

export function text(maxLength: number, minLength = 0) {
  return z.string(`must be text of ${minLength} to ${maxLength} characters`).min(minLength).max(maxLength)
}

/** Fields that `shape` does not name are dropped. */
export async function readBody<Shape extends z.ZodRawShape>(c: Context, shape: Shape) {
  return parse(z.object(shape), parseJson(await c.req.text()), 'The body')
}

/** A parameter that is empty counts as not sent. */
export function readQuery<Value>(c: Context, name: string, schema: z.ZodType<Value>): Value {
  return parse(schema, c.req.query(name) || undefined, name)
}

const count = z
  .string()
  .regex(/^[1-9]\d{0,5}$/, 'must be a whole number from 1 to 999999')
  .transform(Number)

export function readCount(c: Context, name: string): number | undefined {
  return readQuery(c, name, count.optional())
}

/** The fields of a posted form. What is missing reads as empty, as a field that was left blank does. */
export async function readForm<Name extends string>(c: Context, ...names: Name[]): Promise<Record<Name, string>> {
  const form = new URLSearchParams(await c.req.text())
  return Object.fromEntries(names.map((name) => [name, form.get(name) ?? ''])) as Record<Name, string>
}

/** A form with files. Fields that `shape` does not name are dropped. */
export async function readMultipartForm<Shape extends z.ZodRawShape>(c: Context, shape: Shape) {
  const form = await c.req.formData().catch(() => Promise.reject(invalid('The body must be a form')))
  const fields = [...form].map(async ([name, value]) => [name, isJsonFile(value) ? await value.text() : value])
  return parse(z.object(shape), Object.fromEntries(await Promise.all(fields)), 'The form')
}

/** So a page sends JSON with large pictures in it, which it has never had as one text. */
function isJsonFile(value: File | string): value is File {
  return value instanceof File && value.type.startsWith('application/json')
}

/** A form's field that holds JSON. */
export function jsonText<Value>(schema: z.ZodType<Value>) {
  return z.string().transform(parseJson).pipe(schema)
}

function parse<Value>(schema: z.ZodType<Value>, value: unknown, name: string): Value {
  const result = schema.safeParse(value, { error: describeIssue })
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw invalid(`${issue?.path.findLast((key) => typeof key === 'string') ?? name} ${issue?.message}`)
}

const TYPE_NAMES: Record<string, string> = {
  array: 'a list',
  boolean: 'true or false',
  number: 'a number',
  object: 'an object',
  record: 'an object',
  string: 'text',
}

function describeIssue(issue: z.core.$ZodRawIssue): string {
  if (issue.code === 'invalid_value') return `must be one of ${issue.values.join(', ')}`
  const typeName = issue.code === 'invalid_type' && TYPE_NAMES[issue.expected]
  return typeName ? `must be ${typeName}` : 'is not valid'
}
