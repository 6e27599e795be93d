/** Only a closed backup carries true sizes in its header. Every reader computes them from the file's length. */
import { open } from 'node:fs/promises'
import type { WavRepair } from '@bridge/namespaces/wav-backups'
import { WAV_HEADER_BYTES, wavHeader } from '@shared/audio/wav'
import { errorCode } from '@shared/errors'

export const BYTES_PER_SAMPLE = 2

export function backupHeader(sampleRate: number, dataBytes: number): Uint8Array {
  return wavHeader({ channels: 1, sampleRate, blockAlign: BYTES_PER_SAMPLE, bitsPerSample: 16 }, dataBytes)
}

export function isBackupHeader(head: Buffer): boolean {
  const tagAt = (offset: number) => head.toString('latin1', offset, offset + 4)
  return head.length >= WAV_HEADER_BYTES && tagAt(0) === 'RIFF' && tagAt(8) === 'WAVE' && tagAt(36) === 'data'
}

export function sampleRateOf(head: Buffer): number {
  return head.readUInt32LE(24)
}

/** Writes the sizes of a file of that length into `head`, and returns whether they differed. Throws beyond 4 GiB. */
export function patchSizes(head: Buffer, fileBytes: number): boolean {
  const [riffBytes, dataBytes] = [fileBytes - 8, fileBytes - WAV_HEADER_BYTES]
  if (head.readUInt32LE(4) === riffBytes && head.readUInt32LE(40) === dataBytes) return false
  head.writeUInt32LE(riffBytes, 4)
  head.writeUInt32LE(dataBytes, 40)
  return true
}

/** Repairs in place, so that it also works on a full disk. Throws when the file cannot be read or written. */
export async function repairOrphanWavHeader(path: string): Promise<WavRepair> {
  const file = await open(path, 'r+').catch((error) => (errorCode(error) === 'ENOENT' ? null : Promise.reject(error)))
  if (!file) return { ok: false, reason: 'missing' }
  try {
    const { size } = await file.stat()
    const { buffer: head } = await file.read(Buffer.alloc(WAV_HEADER_BYTES), 0, WAV_HEADER_BYTES, 0)
    if (size < WAV_HEADER_BYTES || !isBackupHeader(head)) return { ok: false, reason: 'not_wav' }
    if (size === WAV_HEADER_BYTES) return { ok: false, reason: 'empty' }
    const patched = patchSizes(head, size)
    if (patched) await file.write(head, 0, WAV_HEADER_BYTES, 0)
    return { ok: true, dataBytes: size - WAV_HEADER_BYTES, patched }
  } finally {
    await file.close()
  }
}
