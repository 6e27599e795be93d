import { findMediaOfSession, type StoredMedia } from '@cloud/areas/media/media'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import type { Store } from '@cloud/store/store'
import { copyEvenly, ENCODE_EVENLY } from '@node/processes/even-sound'
import { runFfmpegAt } from '@node/processes/ffmpeg'
import type { InstalledModels } from '@shared/cloud/local-service'
import { MINUTE, type Seconds } from '@shared/time/durations'

interface JoinerNeeds {
  store: Store
  storage: ObjectStorage
  findModels(): InstalledModels
}

/**
 * A screen video may begin in the middle of its meeting. It gets the whole sound of that meeting here, so that the times
 * in the text hold for it too. When that fails it stays as it was sent.
 */
export type JoinMeetingSound = (video: StoredMedia, pictureStartsAtSec: Seconds) => Promise<void>

export function createSoundJoiner({ store, storage, findModels }: JoinerNeeds): JoinMeetingSound {
  return async ({ id, userId, sessionId, file }, pictureStartsAtSec) => {
    const sound = findMediaOfSession(store, userId, sessionId, 'audio')?.file
    if (!sound || !file) return
    const format = file.contentType.includes('mp4') ? 'mp4' : 'webm'
    const inputs = ['-i', storage.pathOf(sound.key), '-itsoffset', `${pictureStartsAtSec}`]
    const streams = ['-i', storage.pathOf(file.key), '-map', '0:a:0', '-map', '1:v:0', '-c:v', 'copy']
    const write = (path: string, codec: string[]) =>
      runFfmpegAt(findModels().ffmpeg, ['-y', ...inputs, ...streams, ...codec, '-f', format, path], {
        timeoutMs: null,
        stallMs: MINUTE,
      })
    const isCopied = format === 'webm' && /webm|ogg|opus/.test(sound.contentType)
    const encoder = format === 'mp4' ? ['-c:a', 'aac', '-movflags', '+faststart'] : ['-c:a', 'libopus']
    const key = storage.newKey(`.${format}`)
    try {
      await storage.create(key, (draft) =>
        isCopied
          ? copyEvenly((options) => write(draft, ['-c:a', 'copy', ...options]))
          : write(draft, [...encoder, ...ENCODE_EVENLY]),
      )
    } catch (error) {
      console.warn('[Cloud] the picture of a meeting keeps its own sound:', error)
      return
    }
    // The upload may have been cancelled meanwhile.
    const isTaken =
      store.run('UPDATE media SET storage_path = ? WHERE id = ? AND storage_path = ?', key, id, file.key) > 0
    await storage.remove(isTaken ? file.key : key)
  }
}
