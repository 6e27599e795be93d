/** A download arrives in `<file>.part`. Its sidecar holds the digest that is expected, so only that file is resumed. */
import { open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'

/** Whisper models are named `.gguf` too, and carry the GGML magic: 0x67676d6c, little-endian. */
const MODEL_MAGICS = ['GGUF', 'lmgg']

export function partPathOf(filePath: string): string {
  return `${filePath}.part`
}

/** 0 when there is nothing to resume. */
export async function resumableBytes(filePath: string, sha256: string): Promise<number> {
  try {
    return (await readFile(sidecarOf(filePath), 'utf8')) === sha256 ? (await stat(partPathOf(filePath))).size : 0
  } catch {
    return 0
  }
}

export async function beginPart(filePath: string, sha256: string): Promise<void> {
  await removePart(filePath)
  await writeFile(sidecarOf(filePath), sha256)
}

export async function removePart(filePath: string): Promise<void> {
  await Promise.all([partPathOf(filePath), sidecarOf(filePath)].map((path) => rm(path, { force: true })))
}

export async function assertModelMagic(filePath: string): Promise<void> {
  if (!filePath.endsWith('.gguf')) return
  const file = await open(partPathOf(filePath))
  const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0).finally(() => file.close())
  if (MODEL_MAGICS.includes(buffer.toString('latin1'))) return
  throw new AppError('bad_magic', FAILURE_SENTENCES.modelNotAModel)
}

function sidecarOf(filePath: string): string {
  return `${filePath}.part.etag`
}
