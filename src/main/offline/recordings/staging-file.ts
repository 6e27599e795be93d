/**
 * The files of a recording made here lie in the staging folder, each named by its staging id and a dot. Only the
 * transcript ends in `.json`: every such file there counts as a recording. `.undo` leads back from a redo, `.trim-undo` from
 * a trim, `.cloud-undo` from what the cloud heard. `.trimming` is there only while a trim is made or undone, and
 * `.cloud-improve` while the cloud transcribes. `.sent` stays with one that went to the account.
 */

import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { getOwnFolder, isSafeId, type OwnPath, parseOwnPath } from '@main/files/own-folders'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFile } from '@main/files/whole-file'
import { AppError, errorCode } from '@shared/errors'
import { asStagingId, type StagingId } from '@shared/ids'
import { parseJson } from '@shared/json'
import type { StagingTranscript } from '@shared/recordings/transcript'
import * as z from 'zod'
import { emitStagingFileWritten } from './changes'
import { readFileVersion } from './file-version'
import { withStagingLock } from './staging-lock'

/** Only what every reader needs is demanded, and all else is kept: an odd field must not cost a recording its words. */
const stagingFile = z.object({
  clientStagingId: z.string(),
  segments: z.array(z.object({ text: z.string() })),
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

/** Where a file of the recording belongs: `.json` for its transcript, `.wav` for its sound. It need not exist. */
export function getStagingPath(stagingId: StagingId, extension: string): OwnPath {
  const path =
    isSafeId(stagingId) && parseStagingPath(join(getOwnFolder('offline-staging'), stagingId + extension), stagingId)
  if (!path) throw new AppError('INVALID_INPUT', `${stagingId}${extension} cannot be a file of a recording`)
  return path
}

/** Throws `NOT_FOUND` for a file that is missing or not the recording's, and `READ_FAILED` for one without a transcript. */
export async function readStagingFile(path: string, stagingId: StagingId): Promise<StagingTranscript> {
  const text = await readFile(requireStagingPath(path, stagingId), 'utf8').catch((error: unknown) => {
    throw errorCode(error) === 'ENOENT' ? fileMissing() : error
  })
  const content = parseJson(text)
  if (!stagingFile.safeParse(content).success)
    throw new AppError('READ_FAILED', 'The recording file holds no transcript')
  return content as StagingTranscript
}

/** For a new recording. It replaces a file that is there: to keep its title and names, use `changeStagingFile`. */
export async function writeStagingFile(file: StagingTranscript): Promise<OwnPath> {
  const path = getStagingPath(file.clientStagingId, '.json')
  await withStagingLock(file.clientStagingId, async () => {
    await mkdir(dirname(path), { recursive: true, mode: OWNER_ONLY_FOLDER })
    await store(path, file.clientStagingId, file)
  })
  return path
}

/**
 * The only way to change a transcript. Changes of one recording run one at a time, each on the file as the last one left
 * it, so none is lost. `change` returns `{ ...file, its own fields }`, or null to write nothing; a field set to
 * `undefined` is removed. Returns what `change` returned. Throws like `readStagingFile`, so a recording that was deleted
 * meanwhile does not come back.
 */
export function changeStagingFile<Changed extends StagingTranscript | null>(
  path: string,
  stagingId: StagingId,
  change: (file: StagingTranscript) => Changed | Promise<Changed>,
): Promise<Changed> {
  return withStagingLock(stagingId, async () => {
    const changed = await change(await readStagingFile(path, stagingId))
    if (changed) await store(requireStagingPath(path, stagingId), stagingId, changed)
    return changed
  })
}

/** For what is kept beside a transcript. `path` begins like the recording's other files, so that it is deleted with them. */
export async function writeFileBesideTranscript(path: string, content: string): Promise<void> {
  // A draft that a crash left is named after the recording too.
  const draft = `${path}.draft`
  await rm(draft, { force: true })
  await writeWholeFile(path, content, { mode: OWNER_ONLY_FILE, draft })
}

/** Deletes the half-written files that a crash left. */
export async function removeLeftDrafts(): Promise<void> {
  const folder = getOwnFolder('offline-staging')
  for (const name of await readdir(folder).catch(() => [])) {
    const stagingId = name.match(/^(.+)\.(?:json|undo|trim-undo|trimming|cloud-undo|cloud-improve)\.draft$/)?.[1]
    if (stagingId) await withStagingLock(asStagingId(stagingId), () => rm(join(folder, name), { force: true }))
  }
}

async function store(path: OwnPath, stagingId: StagingId, file: StagingTranscript): Promise<void> {
  await writeFileBesideTranscript(path, JSON.stringify(file))
  emitStagingFileWritten({ stagingId, file, version: await readFileVersion(path) })
}

function requireStagingPath(path: string, stagingId: StagingId): OwnPath {
  const own = parseStagingPath(path, stagingId)
  if (!own) throw fileMissing()
  return own
}

function fileMissing(): AppError {
  return new AppError('NOT_FOUND', 'The recording file is missing')
}
