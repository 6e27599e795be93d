import type { StoredMedia } from '@cloud/areas/media/media'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import type { Store } from '@cloud/store/store'
import { runFfmpegAt } from '@node/processes/ffmpeg'
import type { InstalledModels } from '@shared/cloud/local-service'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'

export const PLAYABLE_AUDIO_TYPE = 'audio/mp4'

type Preparation = { state: 'running'; startedAt: number; written: Seconds } | { state: 'failed' }

/** What a trim keeps. */
interface KeptRange {
  startSec: Seconds
  endSec: Seconds
}

type PlayableAudio =
  { state: 'ready'; key: string } | { state: 'running'; etaSec: Seconds | null } | { state: 'failed' }

interface PreparerNeeds {
  store: Store
  storage: ObjectStorage
  findModels(): InstalledModels
}

/**
 * Writes sound anew that some player could not play, or that somebody may hear only in part. Work that a restart
 * interrupted starts over when it is asked for.
 */
export class AudioPreparer {
  readonly #preparations = new Map<string, Preparation>()
  readonly #running = new Set<Promise<void>>()
  readonly #stopped = new AbortController()

  constructor(private readonly needs: PreparerNeeds) {}

  /**
   * Where the playable copy is, or how far; the first call starts it. A failure is told once, then tried again.
   * With `kept`, all else is silent, so that the times in the text still hold.
   */
  prepare(media: StoredMedia, duration: Seconds, kept?: KeptRange | null): PlayableAudio {
    const key = this.#find(media.id, kept)
    if (key) return { state: 'ready', key }
    const name = kept ? `${media.id} ${kept.startSec}-${kept.endSec}` : media.id
    const known = this.#preparations.get(name)
    if (known?.state === 'running') return { state: 'running', etaSec: remainderOf(known, duration) }
    if (known) {
      this.#preparations.delete(name)
      return known
    }
    if (!media.file) return { state: 'failed' }
    const work = this.#write(name, media.id, media.file.key, kept).finally(() => this.#running.delete(work))
    this.#running.add(work)
    return { state: 'running', etaSec: null }
  }

  /** The key of the copy, which may still be on its way: a player whose source is missing asks for `prepare`. */
  readonly findCutSound = (media: StoredMedia, kept: KeptRange): string => {
    const sound = this.prepare(media, 0, kept)
    return sound.state === 'ready' ? sound.key : `${media.id}-coming`
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    await Promise.all(this.#running)
  }

  #find(mediaId: string, kept?: KeptRange | null): string | undefined {
    const sql = kept
      ? 'SELECT object_key AS key FROM cut_audio WHERE media_id = :mediaId AND start_sec = :startSec AND end_sec = :endSec'
      : 'SELECT object_key AS key FROM playable_audio WHERE media_id = :mediaId'
    return this.needs.store.get<{ key: string }>(sql, { mediaId, ...kept })?.key
  }

  async #write(name: string, mediaId: string, original: string, kept?: KeptRange | null): Promise<void> {
    const { storage, findModels } = this.needs
    const progress = { state: 'running' as const, startedAt: performance.now(), written: 0 }
    const silence = kept ? ['-af', `volume=0:enable='not(between(t,${kept.startSec},${kept.endSec}))'`] : []
    this.#preparations.set(name, progress)
    try {
      const key = storage.newKey('sound.m4a')
      const encoding = ['-vn', ...silence, '-c:a', 'aac', '-movflags', '+faststart', '-f', 'mp4']
      await storage.create(key, (draft) =>
        runFfmpegAt(findModels().ffmpeg, ['-i', storage.pathOf(original), ...encoding, draft], {
          timeoutMs: null,
          stallMs: 5 * MINUTE,
          signal: this.#stopped.signal,
          onProgress: (seconds) => {
            progress.written = seconds
          },
        }),
      )
      this.#store(mediaId, key, kept)
      this.#preparations.delete(name)
    } catch (error) {
      if (!this.#stopped.signal.aborted) console.warn(`[Cloud] no playable sound of ${mediaId}:`, error)
      this.#preparations.set(name, { state: 'failed' })
    }
  }

  /** The recording may have been deleted meanwhile. Its copy then goes too, with the next change. */
  #store(mediaId: string, key: string, kept?: KeptRange | null): void {
    const { store } = this.needs
    // Of an earlier trim.
    if (kept) store.run('DELETE FROM cut_audio WHERE media_id = ?', mediaId)
    const sql = kept
      ? 'INSERT INTO cut_audio SELECT id, :startSec, :endSec, :key FROM media WHERE id = :mediaId'
      : 'INSERT INTO playable_audio (media_id, object_key) SELECT id, :key FROM media WHERE id = :mediaId'
    if (store.run(sql, { key, mediaId, ...kept }) === 0)
      store.run('INSERT INTO storage_garbage (object_key) VALUES (?)', key)
  }
}

function remainderOf({ startedAt, written }: { startedAt: number; written: Seconds }, duration: Seconds) {
  if (written <= 0 || duration <= 0) return null
  const elapsed: Seconds = (performance.now() - startedAt) / SECOND
  return Math.ceil((elapsed * Math.max(0, duration - written)) / written)
}
