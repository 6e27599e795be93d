/** The files of a recording made here lie in the staging folder, each named by its staging id and a dot. */

import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { StagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { type OwnPath, parseOwnPath } from './own-folders'

/** Only what every reader needs is demanded, and all else is kept: an odd field must not cost a recording its words. */
const stagingFile = z.looseObject({
  clientStagingId: z.string(),
  segments: z.array(z.looseObject({ text: z.string() })),
})

/** The dot matters: one id can be the beginning of another. */
export function isFileOfRecording(fileName: string, stagingId: StagingId): boolean {
  return fileName.startsWith(`${stagingId}.`)
}

/** Null for a path that lies outside the staging folder or belongs to another recording. */
export function parseStagingPath(path: unknown, stagingId: StagingId): OwnPath | null {
  const own = parseOwnPath(path, ['offline-staging'])
  return own && isFileOfRecording(basename(own), stagingId) ? own : null
}

/** Rejects for a file that is missing or holds no transcript. */
export async function readStagingFile(path: OwnPath): Promise<StagingTranscript> {
  const content = parseJsonAs(stagingFile, await readFile(path, 'utf8'))
  if (!content) throw new Error('The recording file holds no transcript')
  return content as unknown as StagingTranscript
}
