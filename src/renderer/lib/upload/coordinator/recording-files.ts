import { desktop } from '@renderer/lib/desktop'
import { mediaAddress } from '@shared/recordings/media-address'
import type { ScreenUploadKind } from '@shared/recordings/screen-session'
import type { LegFile } from '../transfer'

/** How much the main process reads for one request. */
const RANGE_BYTES = 8 * 1024 * 1024

/** One of a recording's files, read from the main process as it is sent. Null when there is no such file. */
export async function openRecordingFile(sessionId: string, kind: ScreenUploadKind): Promise<LegFile | null> {
  const opened = await desktop.recorder.openUploadFile(sessionId, kind)
  if (!opened) return null

  async function readOverBridge(start: number, end: number): Promise<Blob> {
    const ranges: BlobPart[] = []
    for (let from = start; from < end; from += RANGE_BYTES) {
      const bytes = await desktop.recorder.readUploadRange(sessionId, kind, from, Math.min(from + RANGE_BYTES, end))
      ranges.push(bytes as Uint8Array<ArrayBuffer>)
    }
    return new Blob(ranges)
  }

  return {
    size: opened.size,
    async read(start, end) {
      const film = kind === 'video' ? await fetchFilm(sessionId, start, end) : null
      return film ?? readOverBridge(start, end)
    },
  }
}

/** Many times as fast as the bridge, and the bytes never enter the page's heap. Null when they can't be had this way. */
async function fetchFilm(sessionId: string, start: number, end: number): Promise<Blob | null> {
  const headers = { Range: `bytes=${start}-${end - 1}` }
  const address = mediaAddress({ kind: 'recording', sessionId })
  const reply = await fetch(address, { headers, cache: 'no-store' }).catch(() => null)
  const bytes = reply?.status === 206 ? await reply.blob().catch(() => null) : null
  return bytes?.size === end - start ? bytes : null
}
