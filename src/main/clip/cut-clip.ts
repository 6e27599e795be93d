/*
 * Checks a requested clip and cuts it out of a recording with ffmpeg. `validateClip` turns the
 * requested seconds into a `ClipRange`; `cutRange` takes such a range, probes the input and lets
 * `runFfmpegToFile` write the result. The checks made here throw `SaveMediaError`, whose code ends
 * up in the reply to the page.
 */
import { existsSync } from 'node:fs'
import { extname } from 'node:path'
import type { ClipRequest } from '@bridge/namespaces/clip'
import { runFfmpegToFile } from '@main/media/ffmpeg-to-file'
import { probes } from '@main/media/probe'
import { buildClipArgs, type ClipMode, type ClipRange, clipExtension, validateClipRange } from './arguments'
import { SaveMediaError } from './error'

interface CutJob {
  signal: AbortSignal
  onProgress(percent: number): void
}

type ClipOutput = Pick<ClipRequest, 'startSec' | 'endSec' | 'mode' | 'outputPath'>

/** Before any file is touched. */
export function validateClip({ startSec, endSec, mode, outputPath }: ClipOutput): ClipRange {
  const range = validateClipRange(startSec, endSec)
  const extension = clipExtension(mode)
  // Only the file's side is lowercased: for a mode that writes `.mp4`, `Talk.MP4` passes and
  // `Talk.mov` is refused.
  if (extname(outputPath).toLowerCase() !== extension) {
    throw new SaveMediaError('bad_input', `The clip file name must end in ${extension}.`)
  }
  return range
}

export async function cutRange(
  input: string,
  range: ClipRange,
  { mode, outputPath }: { mode: ClipMode; outputPath: string },
  { signal, onProgress }: CutJob,
): Promise<void> {
  if (!existsSync(input)) throw new SaveMediaError('no_source', 'The recording file is not on this computer.')
  const media = await probes.probe(input, signal)
  signal.throwIfAborted()
  // When the probe finds nothing out, both checks are skipped and the cut is tried without a known
  // frame rate.
  if (media && mode === 'audio' && !media.hasAudio) throw new SaveMediaError('no_audio', 'The recording has no sound.')
  if (media && mode === 'video' && !media.hasVideo) {
    throw new SaveMediaError('no_source', 'The recording has no picture.')
  }
  await runFfmpegToFile({
    buildArgs: (partPath) => buildClipArgs(input, partPath, range, mode, media?.frameRate),
    outputPath,
    durationSec: range.durationSec,
    signal,
    onProgress,
    emptyMessage: 'The clip came out empty. Check that the start is inside the recording.',
  })
}
