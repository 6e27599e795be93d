/*
 * Asks ffprobe for the first audio stream and the length of a media file, and keeps the answers in
 * memory. A probe looks in the cache first, runs the program only on a miss, and stores what it
 * learns. Entries are tied to the file's time of change, and the map's order of insertion doubles
 * as the order of use.
 */
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { resolveFfprobePath } from '@main/programs/ffmpeg-path'
import { LOCAL_MEDIA_ONLY } from '@node/processes/ffmpeg'
import { runProgram } from '@node/processes/run'
import { SECOND, type Seconds } from '@shared/time/durations'

const MAX_ENTRIES = 200
const PROBE_TIMEOUT_MS = 30 * SECOND

/** What a file says about itself. Null where it says nothing: a recorder's WebM has no length. */
export interface AudioProbe {
  hasAudio: boolean
  sampleRate: number | null
  channels: number | null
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
    const metadata = await runFfprobe(path, signal)
    // Failures are not stored, so the next call tries again.
    if (metadata) await this.setCachedProbe(path, metadata)
    return metadata
  }

  async getCachedProbe(path: string): Promise<AudioProbe | null> {
    const mtimeMs = await modifiedAt(path)
    const entry = this.entries.get(path)
    // Taking the entry out and putting it back moves it to the end, as the most recently used. A
    // stale one stays out.
    this.entries.delete(path)
    if (!entry || entry.mtimeMs !== mtimeMs) return null
    this.entries.set(path, entry)
    return entry.metadata
  }

  async setCachedProbe(path: string, metadata: AudioProbe): Promise<void> {
    const mtimeMs = await modifiedAt(path)
    if (mtimeMs === undefined) return
    // Removed before the size is checked, so that renewing an entry in a full cache doesn't cost
    // another one its place.
    this.entries.delete(path)
    const [oldest] = this.entries.keys()
    if (oldest && this.entries.size >= MAX_ENTRIES) this.entries.delete(oldest)
    this.entries.set(path, { mtimeMs, metadata })
  }
}

async function runFfprobe(path: string, signal?: AbortSignal): Promise<AudioProbe | null> {
  const entries = 'stream=codec_type,sample_rate,channels:format=duration'
  const query = ['-v', 'error', '-select_streams', 'a:0', '-show_entries', entries, '-of', 'default=noprint_wrappers=1']
  // An absolute path can't be mistaken for an option, even if the file name starts with a dash.
  const args = [...query, ...LOCAL_MEDIA_ONLY, resolve(path)]
  const options = { timeoutMs: PROBE_TIMEOUT_MS, signal, graceMs: 0 }
  // A program that can't be run counts as an unreadable file.
  const result = await runProgram(resolveFfprobePath(), args, options).catch(() => null)
  if (result?.exitCode !== 0) return null
  // "channels=2" gives 2. A missing line or "duration=N/A" gives NaN, which becomes null, and so
  // does 0.
  const numberOf = (key: string) => Number(result.stdout.match(new RegExp(`^${key}=(\\S+)`, 'm'))?.[1]) || null
  return {
    hasAudio: result.stdout.includes('codec_type=audio'),
    sampleRate: numberOf('sample_rate'),
    channels: numberOf('channels'),
    duration: numberOf('duration'),
  }
}

/**
 * Undefined for a file that can't be examined, which matches no stored time.
 */
async function modifiedAt(path: string): Promise<number | undefined> {
  return (await stat(path).catch(() => undefined))?.mtimeMs
}
