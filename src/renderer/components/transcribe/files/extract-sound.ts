/** The sound of a large video, which the main process writes into a temporary file. */
import type { ExtractErrorCode } from '@bridge/namespaces/audio'
import { desktop } from '@renderer/lib/desktop'
import { fileReaderOf, type LegFile } from '@renderer/lib/upload/transfer'
import { AppError } from '@shared/errors'

export interface ExtractedSound {
  file: LegFile
  release(): void
}

const listeners = new Map<string, (percent: number) => void>()
let isListening = false

/** Rejects with an `ExtractErrorCode`, or with the signal's reason. */
export async function extractSound(
  path: string,
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<ExtractedSound> {
  signal.throwIfAborted()
  const jobId = crypto.randomUUID()
  const cancel = () => void desktop.audio.cancelExtract(jobId).catch(() => {})
  const stopListening = listenForExtractProgress(jobId, onProgress)
  signal.addEventListener('abort', cancel)
  try {
    const reply = await desktop.audio.extract(path, jobId)
    if (!reply.ok) throw new AppError(reply.error.code satisfies ExtractErrorCode, reply.error.message)
    const { outputPath, sizeBytes, file } = reply
    const release = () => void desktop.audio.cleanupExtract(outputPath).catch(() => {})
    if (signal.aborted) release()
    const read = async (start: number, end: number) =>
      (await desktop.audio.readExtractedAudio(outputPath, start, end)) as Uint8Array<ArrayBuffer>
    return { file: file ? fileReaderOf(file) : { size: sizeBytes, read }, release }
  } finally {
    stopListening()
    signal.removeEventListener('abort', cancel)
    signal.throwIfAborted()
  }
}

function listenForExtractProgress(jobId: string, onProgress: (percent: number) => void): () => void {
  if (!isListening) desktop.audio.onExtractProgress((event) => listeners.get(event.jobId)?.(event.percent))
  isListening = true
  listeners.set(jobId, onProgress)
  return () => void listeners.delete(jobId)
}
