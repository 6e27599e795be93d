import { desktop } from '@renderer/lib/desktop'
import type { ScreenUploadKind } from '@shared/recordings/screen-session'
import { fileReaderOf, type LegFile } from '../transfer'

/** How much the main process reads for one request. */
const RANGE_BYTES = 8 * 1024 * 1024

/**
 * One of a recording's files. The browser streams its parts from the disk to the cloud, so that they never are in
 * memory. Null when there is no such file.
 */
export async function openRecordingFile(sessionId: string, kind: ScreenUploadKind): Promise<LegFile | null> {
  const opened = await desktop.recorder.openUploadFile(sessionId, kind)
  if (!opened) return null
  if (opened.file) return fileReaderOf(opened.file)
  return {
    size: opened.size,
    async read(start, end) {
      const ranges: BlobPart[] = []
      for (let from = start; from < end; from += RANGE_BYTES) {
        const bytes = await desktop.recorder.readUploadRange(sessionId, kind, from, Math.min(from + RANGE_BYTES, end))
        ranges.push(bytes as Uint8Array<ArrayBuffer>)
      }
      return new Blob(ranges)
    },
  }
}
