import { isRecord, parseJson } from '@shared/json'
import type { Context } from 'hono'
import { invalid } from './refusal'

/** Turns one value of a request into its type, or throws a refusal that names the field. */
export type Parser<Value> = (value: unknown, field: string) => Value
type Parsers<Fields> = { [Name in keyof Fields]: Parser<Fields[Name]> }

export function text(maxLength: number, minLength = 0): Parser<string> {
  return (value, field) => {
    if (typeof value === 'string' && value.length >= minLength && value.length <= maxLength) return value
    throw invalid(`${field} must be text of ${minLength} to ${maxLength} characters`)
  }
}

export function oneOf<const Word extends string>(words: readonly Word[]): Parser<Word> {
  return (value, field) => {
    const word = words.find((candidate) => candidate === value)
    if (word === undefined) throw invalid(`${field} must be one of ${words.join(', ')}`)
    return word
  }
}

export const boolean: Parser<boolean> = (value, field) => {
  if (typeof value !== 'boolean') throw invalid(`${field} must be true or false`)
  return value
}

export const record: Parser<Record<string, unknown>> = (value, field) => {
  if (!isRecord(value)) throw invalid(`${field} must be an object`)
  return value
}

export function nullable<Value>(parse: Parser<Value>): Parser<Value | null> {
  return (value, field) => (value === null ? null : parse(value, field))
}

export function optional<Value>(parse: Parser<Value>): Parser<Value | undefined> {
  return (value, field) => (value === undefined ? undefined : parse(value, field))
}

/** An object of the named fields. Others are dropped, and an optional one that was not sent stays absent. */
export function object<Fields>(parsers: Parsers<Fields>): Parser<Fields> {
  return (value, field) => {
    const sent = record(value, field)
    const entries = Object.entries<Parser<unknown>>(parsers).map(([name, parse]) => [name, parse(sent[name], name)])
    return Object.fromEntries(entries.filter(([, parsed]) => parsed !== undefined))
  }
}

export async function readBody<Fields>(c: Context, parsers: Parsers<Fields>): Promise<Fields> {
  return object(parsers)(parseJson(await c.req.text()), 'The body')
}

/** The fields of a posted form. What is missing reads as empty, as a field that was left blank does. */
export async function readForm<Name extends string>(c: Context, ...names: Name[]): Promise<Record<Name, string>> {
  const form = new URLSearchParams(await c.req.text())
  return Object.fromEntries(names.map((name) => [name, form.get(name) ?? ''])) as Record<Name, string>
}

/** A positive whole number of the query; `undefined` when it was not sent. */
export function readCount(c: Context, name: string): number | undefined {
  const sent = c.req.query(name)
  if (!sent) return undefined
  if (!/^[1-9]\d{0,5}$/.test(sent)) throw invalid(`${name} must be a whole number from 1 to 999999`)
  return Number(sent)
}
