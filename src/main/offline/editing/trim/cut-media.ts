/*
 * Cuts the kept span out of a media file with ffmpeg and writes it to another file. Sound alone is
 * first copied without encoding; if that fails or comes out at the wrong length, the cut is made
 * again with encoding. Video goes straight to encoding. Both ways run through writeCut, which
 * starts from no target and refuses an empty result, and cutMedia removes the target after any
 * failure.
 */
import { rm, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { OwnPath } from '@main/files/own-folders'
import { flushFile } from '@main/files/whole-file'
import { type AudioProbe, ProbeCache } from '@main/media/probe'
import { runFfmpeg } from '@main/programs/ffmpeg'
import { createLogger } from '@node/log'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import { lengthOf, type TimeSpan } from '@shared/time/spans'

const log = createLogger('trim-recording')

/**
 * Limits the time without progress, not the whole run, so a long recording may take as long as it
 * needs.
 */
const STALL_TIMEOUT_MS = MINUTE
/** A copied cut begins at a packet, which in some files lies seconds before the wanted start. */
const MAX_COPY_ERROR_SEC = 0.1

/**
 * Puts the index before the media data, so that a player can start before it has read the whole
 * file.
 */
const WITH_INDEX_FIRST = ['-movflags', '+faststart']

/**
 * Keys are extensions in lower case, values the names ffmpeg gives its output formats.
 */
const CONTAINERS: Record<string, { format: string; extra?: string[] }> = {
  '.webm': { format: 'webm' },
  '.mkv': { format: 'matroska' },
  '.mp4': { format: 'mp4', extra: WITH_INDEX_FIRST },
  '.m4v': { format: 'mp4', extra: WITH_INDEX_FIRST },
  '.m4a': { format: 'ipod', extra: WITH_INDEX_FIRST },
  '.mov': { format: 'mov', extra: WITH_INDEX_FIRST },
  '.mp3': { format: 'mp3' },
  '.wav': { format: 'wav' },
  '.ogg': { format: 'ogg' },
  '.opus': { format: 'ogg' },
  '.flac': { format: 'flac' },
  '.aac': { format: 'adts' },
}

/**
 * Keyed by format, not by extension. The formats missing here, mp4, mov, ipod and adts, get AAC.
 */
const AUDIO_ENCODERS: Record<string, string[]> = {
  webm: ['libopus', '-b:a', '96k'],
  matroska: ['libopus', '-b:a', '96k'],
  ogg: ['libopus', '-b:a', '96k'],
  mp3: ['libmp3lame', '-b:a', '160k'],
  wav: ['pcm_s16le'],
  flac: ['flac'],
}
const OTHER_AUDIO_ENCODER = ['aac', '-b:a', '160k']

const VP9 = ['libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8', '-row-mt', '1', '-crf', '32', '-b:v', '0']
const H264 = ['libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p']
/**
 * H.264 in yuv420p needs even sides, so a picture of 1365 by 767 becomes 1364 by 766.
 */
const EVEN_SIZE = ['-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2']

export interface Cut {
  source: OwnPath
  /** A file of another name beside it, which is replaced. */
  target: OwnPath
  kept: TimeSpan
  hasVideo: boolean
}

interface CutOptions {
  signal: AbortSignal
  onProgress(percent: number): void
}

const probes = new ProbeCache()

/** Null for a file that is not readable as audio or video. */
export function probeMedia(path: OwnPath, signal?: AbortSignal): Promise<AudioProbe | null> {
  return probes.probe(path, signal)
}

/** Writes the kept part of `source` to `target`, flushed to the disk. After a failure there is no `target`. */
export async function cutMedia(cut: Cut, options: CutOptions): Promise<void> {
  try {
    // False also when the copy worked but has the wrong length; writeCut then removes it and
    // encodes.
    const isCopied = !cut.hasVideo && (await copyCut(cut, options))
    if (isCopied) return
    await writeCut(cut, { isEncoded: true }, options)
    // Only the encoded cut is flushed here, as copyCut has flushed its own.
    await flushFile(cut.target)
  } catch (error) {
    await rm(cut.target, { force: true })
    throw error
  }
}

export function containerFor(path: string, hasVideo: boolean): { format: string; extra?: string[] } {
  return CONTAINERS[extname(path).toLowerCase()] ?? { format: hasVideo ? 'mp4' : 'matroska' }
}

/** Without encoding the sound keeps its quality. A picture is always encoded: it can only be cut at a key frame. */
export function buildTrimArgs(
  { source, target, kept, hasVideo }: Cut,
  { isEncoded }: { isEncoded: boolean },
): string[] {
  // The format follows the source's extension, since the result takes the place of that file.
  const { format, extra = [] } = containerFor(source, hasVideo)
  // With -ss before the input, -t counts from the new start: a kept span from 10 to 25 seconds
  // gives -ss 10.000 and -t 15.000.
  return [
    ...['-y', '-ss', kept.start.toFixed(3), '-i', source, '-t', lengthOf(kept).toFixed(3)],
    ...['-sn', '-dn', '-map_metadata', '0'],
    ...(hasVideo ? videoArgs(format) : audioArgs(format, isEncoded)),
    ...[...extra, '-f', format, target],
  ]
}

function videoArgs(format: string): string[] {
  const isWebm = format === 'webm' || format === 'matroska'
  const codecs = isWebm
    ? ['-c:v', ...VP9, '-c:a', 'libopus', '-b:a', '128k']
    : ['-c:v', ...H264, ...EVEN_SIZE, '-c:a', 'aac', '-b:a', '160k']
  // The question mark lets a video without sound through; without it ffmpeg would fail on the
  // missing stream.
  return ['-map', '0:v:0', '-map', '0:a:0?', ...codecs]
}

function audioArgs(format: string, isEncoded: boolean): string[] {
  // Copied packets keep their old times, so make_zero shifts them to begin at zero.
  const codec = isEncoded
    ? (AUDIO_ENCODERS[format] ?? OTHER_AUDIO_ENCODER)
    : ['copy', '-avoid_negative_ts', 'make_zero']
  return ['-map', '0:a:0', '-vn', '-c:a', ...codec]
}

/** Returns whether the copy worked and is as long as it should be. */
async function copyCut(cut: Cut, options: CutOptions): Promise<boolean> {
  try {
    await writeCut(cut, { isEncoded: false }, options)
  } catch (error) {
    // A cancelled cut must end here and not go on to the slower encoding.
    if (errorCode(error) === 'CANCELLED') throw error
    log.info(`the sound can't be copied, so it is encoded: ${errorMessage(error)}`)
    return false
  }
  const [media] = await Promise.all([probeMedia(cut.target, options.signal), flushFile(cut.target)])
  // An unreadable copy counts as 0 seconds long, which fails the comparison for any span above the
  // tolerance.
  const length = media?.duration ?? 0
  // For 15 seconds kept, a copy of 15.08 is accepted and one of 15.3 is encoded instead.
  return Math.abs(length - lengthOf(cut.kept)) <= MAX_COPY_ERROR_SEC
}

async function writeCut(cut: Cut, mode: { isEncoded: boolean }, { signal, onProgress }: CutOptions): Promise<void> {
  // Nothing of an earlier attempt may remain, or the size check below could take it for the result
  // of this run.
  await rm(cut.target, { force: true })
  await runFfmpeg(buildTrimArgs(cut, mode), {
    timeoutMs: null,
    stallMs: STALL_TIMEOUT_MS,
    graceMs: 0,
    signal,
    // At 7.5 of 15 seconds this reports 50; the cap holds when ffmpeg runs slightly past the end.
    onProgress: (seconds) => onProgress(Math.min(100, Math.round((100 * seconds) / lengthOf(cut.kept)))),
  })
  // A target that is missing counts as empty, so both end in CUT_FAILED.
  const { size } = await stat(cut.target).catch(() => ({ size: 0 }))
  if (size === 0) throw new AppError('CUT_FAILED', 'the cut came out empty')
}
