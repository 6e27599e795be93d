/** A file beside each recording whose run has begun, so that it goes on after a restart. */
import { readdir, readFile, rm } from 'node:fs/promises'
import { getStagingPath, writeFileBesideTranscript } from '@main/offline/recordings/staging-file'
import { asStagingId, asUserId, type StagingId } from '@shared/ids'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

const EXTENSION = '.cloud-improve'

const marker = z.object({
  v: z.literal(1),
  clientStagingId: z.string().transform(asStagingId),
  userId: z.string().transform(asUserId),
  /** Null until the cloud has taken the request: its sound may have to go up first. */
  transcriptId: z.string().nullable(),
  /** In ms since the epoch. */
  requestedAt: z.number(),
  /** The person asked for this very recording. Otherwise a setting did. */
  isWish: z.boolean(),
})

export type Marker = z.infer<typeof marker>

export function writeMarker(content: Omit<Marker, 'v'>): Promise<void> {
  const path = getStagingPath(content.clientStagingId, EXTENSION)
  return writeFileBesideTranscript(path, JSON.stringify({ v: 1, ...content }))
}

export async function readMarker(stagingId: StagingId): Promise<Marker | null> {
  const text = await readFile(getStagingPath(stagingId, EXTENSION), 'utf8').catch(() => null)
  const content = parseJsonAs(marker, text)
  return content?.clientStagingId === stagingId ? content : null
}

export async function listMarkers(stagingFolder: string): Promise<Marker[]> {
  const names = await readdir(stagingFolder).catch(() => [])
  const ids = names.filter((name) => name.endsWith(EXTENSION)).map((name) => name.slice(0, -EXTENSION.length))
  const markers = await Promise.all(ids.map((id) => readMarker(asStagingId(id))))
  return markers.filter((each) => each !== null)
}

export function removeMarker(stagingId: StagingId): Promise<void> {
  return rm(getStagingPath(stagingId, EXTENSION), { force: true })
}
