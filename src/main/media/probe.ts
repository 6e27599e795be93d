import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { resolveFfprobePath } from '@main/programs/ffmpeg-path'
import { LOCAL_MEDIA_ONLY } from '@node/processes/ffmpeg'
import { runProgram } from '@node/processes/run'
import { parseJsonAs } from '@shared/schemas'
import { SECOND, type Seconds } from '@shared/time/durations'
import * as z from 'zod'

const MAX_ENTRIES = 200
const PROBE_TIMEOUT_MS = 30 * SECOND

const ffprobeAnswer = z.object({
  streams: z.array(
    z.object({
      codec_type: z.string().optional(),
      sample_rate: z.string().optional(),
      channels: z.number().optional(),
      bit_rate: z.string().optional(),
      r_frame_rate: z.string().optional(),
      width: z.number().optional(),
      height: z.number().optional(),
      disposition: z.object({ attached_pic: z.number() }).optional(),
    }),
  ),
  format: z.object({ duration: z.string().optional() }),
})

export interface FrameSize {
  width: number
  height: number
}

/** What a file says about itself. Null where it says nothing: a recorder's WebM has no length. */
interface AudioProbe {
  hasAudio: boolean
  /** The cover of a song is none. */
  hasVideo: boolean
  /** Of the picture, in frames a second. Much too low or high where the frames come irregularly. */
  frameRate: number | null
  /** Of the picture, in pixels. */
  frameSize: FrameSize | null
  sampleRate: number | null
  channels: number | null
  /** In bits a second. */
  audioBitRate: number | null
  duration: Seconds | null
}

/** Remembers ffprobe's answers for as long as a file is unchanged. Never throws. */
export class ProbeCache {
  /** The least recently used comes first. */
  private readonly entries = new Map<string, { mtimeMs: number; metadata: AudioProbe }>()

  /** Returns null for a file that ffprobe can't read. */
  async probe(path: string, signal?: AbortSignal): Promise<AudioProbe | null> {
    const cached = await this.getCachedProbe(path)
    if (cached) return cached
    const mtimeMs = await modifiedAt(path)
    const metadata = await runFfprobe(path, signal)
    // A file that still grows would be remembered as it was.
    if (metadata && mtimeMs === (await modifiedAt(path))) await this.setCachedProbe(path, metadata)
    return metadata
  }

  async getCachedProbe(path: string): Promise<AudioProbe | null> {
    const mtimeMs = await modifiedAt(path)
    const entry = this.entries.get(path)
    this.entries.delete(path)
    if (!entry || entry.mtimeMs !== mtimeMs) return null
    this.entries.set(path, entry)
    return entry.metadata
  }

  async setCachedProbe(path: string, metadata: AudioProbe): Promise<void> {
    const mtimeMs = await modifiedAt(path)
    if (mtimeMs === undefined) return
    this.entries.delete(path)
    const [oldest] = this.entries.keys()
    if (oldest && this.entries.size >= MAX_ENTRIES) this.entries.delete(oldest)
    this.entries.set(path, { mtimeMs, metadata })
  }
}

/** For everybody: to start ffprobe takes longer than its work, and one recording is asked about in several places. */
export const probes = new ProbeCache()

async function runFfprobe(path: string, signal?: AbortSignal): Promise<AudioProbe | null> {
  const entries =
    'stream=codec_type,sample_rate,channels,bit_rate,r_frame_rate,width,height:stream_disposition=attached_pic:format=duration'
  const args = ['-v', 'error', '-show_entries', entries, '-of', 'json', ...LOCAL_MEDIA_ONLY, resolve(path)]
  const options = { timeoutMs: PROBE_TIMEOUT_MS, signal, graceMs: 0 }
  const result = await runProgram(resolveFfprobePath(), args, options).catch(() => null)
  const facts = result?.exitCode === 0 ? parseJsonAs(ffprobeAnswer, result.stdout) : null
  if (!facts) return null
  const audio = facts.streams.find((stream) => stream.codec_type === 'audio')
  const video = facts.streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  const [frames = 0, seconds = 0] = video?.r_frame_rate?.split('/').map(Number) ?? []
  return {
    hasAudio: audio !== undefined,
    hasVideo: video !== undefined,
    frameRate: frames / seconds || null,
    frameSize: video?.width && video.height ? { width: video.width, height: video.height } : null,
    sampleRate: Number(audio?.sample_rate) || null,
    channels: audio?.channels ?? null,
    audioBitRate: Number(audio?.bit_rate) || null,
    duration: Number(facts.format.duration) || null,
  }
}

async function modifiedAt(path: string): Promise<number | undefined> {
  return (await stat(path).catch(() => undefined))?.mtimeMs
}
