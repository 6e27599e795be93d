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

  async function readOverBridge(start: number, end: number): Promise<ArrayBuffer> {
    const bytes = new Uint8Array(end - start)
    for (let from = start; from < end; from += RANGE_BYTES) {
      const to = Math.min(from + RANGE_BYTES, end)
      bytes.set(await desktop.recorder.readUploadRange(sessionId, kind, from, to), from - start)
    }
    return bytes.buffer
  }

  return {
    size: opened.size,
    async read(start, end) {
      const film = kind === 'video' ? await fetchFilm(sessionId, start, end) : null
      return film ?? readOverBridge(start, end)
    },
  }
}

/**
 * Many times as fast as the bridge. Null when it can't be had this way. Not as a blob: the browser would keep every one
 * until the page's next garbage collection, which a page that only sends has no reason for.
 */
async function fetchFilm(sessionId: string, start: number, end: number): Promise<ArrayBuffer | null> {
  const headers = { Range: `bytes=${start}-${end - 1}` }
  const address = mediaAddress({ kind: 'recording', sessionId })
  const reply = await fetch(address, { headers, cache: 'no-store' }).catch(() => null)
  const bytes = reply?.status === 206 ? await reply.arrayBuffer().catch(() => null) : null
  return bytes?.byteLength === end - start ? bytes : null
}
