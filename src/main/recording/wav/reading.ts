import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { OrphanWav, WavPart } from '@bridge/namespaces/wav-backups'
import { readFileRange } from '@main/files/ranges'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { errorCode } from '@shared/errors'
import { isDiscardPending, parseWavPath, type WavFile } from './files'
import { BYTES_PER_SAMPLE, isBackupHeader, patchSizes, sampleRateOf } from './header'

export const PART_BYTES = 2 * 1024 * 1024

const USUAL_SAMPLE_RATE = 16_000

type DescribedWav = Omit<OrphanWav, 'hasGaps'>

/** The backups in the folder that `isOffered` accepts, newest first. */
export async function scanOrphans(folder: string, isOffered: (file: WavFile) => boolean): Promise<DescribedWav[]> {
  const entries = (await readdir(folder, { withFileTypes: true }).catch(nullIfMissing)) ?? []
  const files = entries.flatMap((entry) => (entry.isFile() && parseWavPath(join(folder, entry.name))) || [])
  const orphans = await Promise.all(files.filter(isOffered).map((file) => describe(file).catch(nullIfMissing)))
  return orphans.filter((orphan) => orphan !== null).sort((a, b) => b.createdAt.localeCompare(a.createdAt))
}

/** Null when the file is missing. */
export async function readPart(path: string, offset: number): Promise<(WavPart & { bytes: Buffer }) | null> {
  const size = (await stat(path).catch(nullIfMissing))?.size
  if (size === undefined) return null
  return {
    bytes: await readFileRange(path, Math.min(offset, size), Math.min(offset + PART_BYTES, size)),
    totalBytes: size,
  }
}

/** As if the file had been finalised; on the disk it stays as it is. A header that we did not write is left alone. */
export async function readPatchedPart(path: string, offset: number): Promise<WavPart | null> {
  const part = await readPart(path, offset)
  if (part && offset === 0 && isBackupHeader(part.bytes)) patchSizes(part.bytes, part.totalBytes)
  return part
}

async function describe({ path, sessionId, state }: WavFile): Promise<DescribedWav> {
  const { size, birthtime, birthtimeMs, mtime } = await stat(path)
  const head = await readFileRange(path, 0, WAV_HEADER_BYTES).catch(() => null)
  const sampleRate = (head && isBackupHeader(head) && sampleRateOf(head)) || USUAL_SAMPLE_RATE
  return {
    sessionId,
    filePath: path,
    fileSizeBytes: size,
    estimatedDurationSec: Math.max(0, size - WAV_HEADER_BYTES) / (sampleRate * BYTES_PER_SAMPLE),
    // Not every file system knows when a file was made.
    createdAt: (birthtimeMs > 0 ? birthtime : mtime).toISOString(),
    modifiedAt: mtime.toISOString(),
    state,
    isDiscardPending: isDiscardPending(path),
  }
}

function nullIfMissing(error: unknown): null {
  if (errorCode(error) === 'ENOENT') return null
  throw error
}
