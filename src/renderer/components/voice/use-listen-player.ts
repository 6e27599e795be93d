import { desktop, logFailure } from '@renderer/lib/desktop'
import { getMedia } from '@renderer/lib/upload/requests'
import { mediaAddress } from '@shared/recordings/media-address'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { type ComponentProps, useState } from 'react'

interface ListenTarget {
  mediaId: string
  transcriptId: string
  atSec: Seconds
}

interface ListenState {
  /** The entry whose sound is loading or playing. */
  key: string | null
  phase: 'idle' | 'loading' | 'playing'
  /** The entry whose sound could not be played. */
  failed: string | null
}

interface ListenSource {
  url: string
  /** The copy on this computer. */
  local: boolean
}

interface Job {
  key: string
  target: ListenTarget
  start: Seconds
  end: Seconds
  hasFreshAddress: boolean
  /** Late failures of an earlier play change nothing. */
  attempt: number
  /** Of the play whose sound the element has; 0 while it still has that of an earlier job. */
  loadedAttempt: number
}

const LISTEN_CLIP_SEC: Seconds = 8
const BEFORE_MOMENT_SEC: Seconds = 0.5
const SOURCE_TTL_MS = 5 * MINUTE

function listenStartSec(atSec: Seconds): Seconds {
  return Math.max(0, atSec - BEFORE_MOMENT_SEC)
}

/** Asks for the address of a recording's sound once, however many of its moments are played. */
function createAudioSourceCache() {
  const sources = new Map<string, { askedAt: number; source: Promise<ListenSource> }>()
  function remember(mediaId: string, source: Promise<ListenSource>): Promise<ListenSource> {
    const entry = { askedAt: Date.now(), source }
    sources.set(mediaId, entry)
    source.catch(() => sources.get(mediaId) === entry && sources.delete(mediaId))
    return source
  }
  return {
    get(mediaId: string, transcriptId: string): Promise<ListenSource> {
      const known = sources.get(mediaId)
      if (known && Date.now() - known.askedAt < SOURCE_TTL_MS) return known.source
      return remember(
        mediaId,
        localSource(transcriptId).then((local) => local ?? cloudSource(mediaId)),
      )
    },
    refetch: (mediaId: string) => remember(mediaId, cloudSource(mediaId)),
  }
}

async function localSource(transcriptId: string): Promise<ListenSource | null> {
  if (!transcriptId) return null
  const reply = await desktop.transcript.hasLocalAudio(transcriptId).catch(logFailure('[Listen] local copy:'))
  return reply?.ok && reply.hasLocal ? { url: mediaAddress({ kind: 'transcript', transcriptId }), local: true } : null
}

async function cloudSource(mediaId: string): Promise<ListenSource> {
  const { audioDownloadUrl, downloadUrl } = await getMedia(mediaId)
  const url = audioDownloadUrl || downloadUrl
  if (!url) throw new Error('The cloud has no sound of this recording')
  return { url, local: false }
}

/** One job at a time: another one ends the first. */
class ListenPlayer {
  readonly #sources = createAudioSourceCache()
  readonly #show: (state: ListenState) => void
  #audio: HTMLAudioElement | null = null
  #job: Job | null = null

  constructor(show: (state: ListenState) => void) {
    this.#show = show
  }

  /** The element of the list. It goes with the list, and the sound with it. */
  readonly attach = (audio: HTMLAudioElement) => {
    this.#audio = audio
    return () => {
      audio.pause()
      this.#audio = null
      this.stop()
    }
  }

  readonly listen = (key: string, target: ListenTarget) => {
    if (this.#job?.key === key) return this.stop()
    this.#audio?.pause()
    const start = listenStartSec(target.atSec)
    const job = {
      key,
      target,
      start,
      end: start + LISTEN_CLIP_SEC,
      hasFreshAddress: false,
      attempt: 0,
      loadedAttempt: 0,
    }
    this.#job = job
    this.#show({ key, phase: 'loading', failed: null })
    void this.#play(job, this.#sources.get(target.mediaId, target.transcriptId))
  }

  readonly stop = () => this.#end(null)

  readonly followTime = (time: Seconds) => {
    if (this.#job?.loadedAttempt && time >= this.#job.end) this.stop()
  }

  /** The element reports it on its own when the sound breaks off after it began to play. */
  readonly failPlay = (error: unknown) => {
    const job = this.#job
    if (job && job.loadedAttempt === job.attempt) this.#handleFailure(job, error)
  }

  #end(failed: string | null): void {
    this.#job = null
    this.#audio?.pause()
    this.#show({ key: null, phase: 'idle', failed })
  }

  async #play(job: Job, source: Promise<ListenSource>): Promise<void> {
    const attempt = ++job.attempt
    const isLive = () => this.#job === job && job.attempt === attempt
    try {
      const { url } = await source
      if (!isLive() || !this.#audio) return
      job.loadedAttempt = attempt
      this.#audio.src = url
      this.#audio.currentTime = job.start
      await this.#audio.play()
      if (isLive()) this.#show({ key: job.key, phase: 'playing', failed: null })
    } catch (error) {
      if (isLive()) this.#handleFailure(job, error)
    }
  }

  /** A cloud address may have expired, and the copy here may not play: the first time, a new address is tried. */
  #handleFailure(job: Job, error: unknown): void {
    console.warn('[Listen] the sound did not play:', error)
    if (job.hasFreshAddress) {
      this.#end(job.key)
    } else {
      job.hasFreshAddress = true
      void this.#play(job, this.#sources.refetch(job.target.mediaId))
    }
  }
}

/** Plays a few seconds around a moment, one entry of a list at a time. The list draws the element of `audioProps`. */
export function useListenPlayer() {
  const [state, setState] = useState<ListenState>({ key: null, phase: 'idle', failed: null })
  const [player] = useState(() => new ListenPlayer(setState))
  const audioProps: ComponentProps<'audio'> = {
    ref: player.attach,
    hidden: true,
    preload: 'none',
    onTimeUpdate: ({ currentTarget }) => player.followTime(currentTarget.currentTime),
    onEnded: player.stop,
    onError: ({ currentTarget }) => player.failPlay(currentTarget.error),
  }
  return { state, listen: player.listen, stop: player.stop, audioProps }
}
