import type { StoredMedia } from '@cloud/areas/media/media'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import type { Store } from '@cloud/store/store'
import { runFfmpegAt } from '@node/processes/ffmpeg'
import type { InstalledModels } from '@shared/cloud/local-service'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'

export const PLAYABLE_AUDIO_TYPE = 'audio/mp4'

type Preparation = { state: 'running'; startedAt: number; written: Seconds } | { state: 'failed' }

export type PlayableAudio =
  { state: 'ready'; key: string } | { state: 'running'; etaSec: Seconds | null } | { state: 'failed' }

interface PreparerNeeds {
  store: Store
  storage: ObjectStorage
  findModels(): InstalledModels
}

/** Writes sound anew that some player could not play. Work that a restart interrupted starts over when it is asked for. */
export class AudioPreparer {
  readonly #preparations = new Map<string, Preparation>()
  readonly #running = new Set<Promise<void>>()
  readonly #stopped = new AbortController()

  constructor(private readonly needs: PreparerNeeds) {}

  /** Where the playable copy is, or how far; the first call starts it. A failure is told once, then tried again. */
  prepare(media: StoredMedia, duration: Seconds): PlayableAudio {
    const { store } = this.needs
    const copy = store.get<{ key: string }>('SELECT object_key AS key FROM playable_audio WHERE media_id = ?', media.id)
    if (copy) return { state: 'ready', key: copy.key }
    const known = this.#preparations.get(media.id)
    if (known?.state === 'running') return { state: 'running', etaSec: remainderOf(known, duration) }
    if (known) {
      this.#preparations.delete(media.id)
      return known
    }
    if (!media.file) return { state: 'failed' }
    const work = this.#write(media.id, media.file.key).finally(() => this.#running.delete(work))
    this.#running.add(work)
    return { state: 'running', etaSec: null }
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    await Promise.all(this.#running)
  }

  async #write(mediaId: string, original: string): Promise<void> {
    const { storage, findModels } = this.needs
    const progress = { state: 'running' as const, startedAt: Date.now(), written: 0 }
    this.#preparations.set(mediaId, progress)
    try {
      const key = storage.newKey('sound.m4a')
      await storage.create(key, (draft) =>
        runFfmpegAt(
          findModels().ffmpeg,
          ['-i', storage.pathOf(original), '-vn', '-c:a', 'aac', '-movflags', '+faststart', '-f', 'mp4', draft],
          {
            timeoutMs: null,
            stallMs: 5 * MINUTE,
            signal: this.#stopped.signal,
            onProgress: (seconds) => {
              progress.written = seconds
            },
          },
        ),
      )
      this.#store(mediaId, key)
      this.#preparations.delete(mediaId)
    } catch (error) {
      if (!this.#stopped.signal.aborted) console.warn(`[Cloud] no playable sound of ${mediaId}:`, error)
      this.#preparations.set(mediaId, { state: 'failed' })
    }
  }

  /** The recording may have been deleted meanwhile. Its copy then goes too, with the next change. */
  #store(mediaId: string, key: string): void {
    const sql = 'INSERT INTO playable_audio (media_id, object_key) SELECT id, ? FROM media WHERE id = ?'
    const { store } = this.needs
    if (store.run(sql, key, mediaId) === 0) store.run('INSERT INTO storage_garbage (object_key) VALUES (?)', key)
  }
}

function remainderOf({ startedAt, written }: { startedAt: number; written: Seconds }, duration: Seconds) {
  if (written <= 0 || duration <= 0) return null
  const elapsed: Seconds = (Date.now() - startedAt) / SECOND
  return Math.ceil((elapsed * Math.max(0, duration - written)) / written)
}
