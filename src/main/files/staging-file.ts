/** The files of a recording made here lie in the staging folder, each named by its staging id and a dot. */

import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { type OwnPath, parseOwnPath } from './own-folders'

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
  const content: unknown = JSON.parse(await readFile(path, 'utf8'))
  if (!isStagingTranscript(content)) throw new Error('The recording file holds no transcript')
  return content
}

function isStagingTranscript(content: unknown): content is StagingTranscript {
  return (
    isRecord(content) &&
    typeof content.clientStagingId === 'string' &&
    Array.isArray(content.segments) &&
    content.segments.every((segment) => isRecord(segment) && typeof segment.text === 'string')
  )
}
