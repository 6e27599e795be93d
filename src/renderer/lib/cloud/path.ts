import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { AppError } from '@shared/errors'
import { assertCloudSafe } from './may-leave'

type QueryValue = string | number | boolean | null | undefined

/** The path of a signed-in request: apiPath`/transcripts/${id}`. No id can lead out of its place in the path. */
export const apiPath = pathsUnder('/api/v1/protected')
export const voicePath = pathsUnder(VOICE_PROFILES_PATH)

/** Leaves out what is absent, empty, zero or false. */
export function withQuery(path: string, parameters: Record<string, QueryValue> = {}): string {
  const given = Object.entries(parameters).filter(([, value]) => value)
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  return query ? `${path}?${query}` : path
}

function pathsUnder(base: string) {
  return (parts: TemplateStringsArray, ...ids: string[]) => base + String.raw({ raw: parts }, ...ids.map(encodeId))
}

function encodeId(id: string): string {
  if (id === '' || id === '.' || id === '..') throw new AppError('BAD_INPUT', `"${id}" is not an id`)
  assertCloudSafe(id)
  return encodeURIComponent(id)
}
