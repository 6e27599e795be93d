import { copyFile, link, realpath } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { probes } from '@main/media/probe'
import { createLogger } from '@node/log'
import { inspectWavHeaderForTranscode } from '@node/speech/wav-file'
import { transcodeToWav } from '../audio/transcode'
import type { ReportProgress } from './progress'

const log = createLogger('whisper-cli')

/**
 * Puts the audio into `folder` as a WAV that whisper can read. Whisper never gets the person's own path: it writes its
 * output beside its input, and the file may be moved while it works.
 */
export async function prepareWorkingAudio(
  audioPath: string,
  folder: string,
  signal: AbortSignal,
  report?: ReportProgress,
): Promise<string> {
  if (extname(audioPath).toLowerCase() === '.wav') {
    const reason = await inspectWavHeaderForTranscode(audioPath)
    if (!reason) return linkOrCopy(audioPath, join(folder, 'audio.wav'))
    log.info(
      `remuxing a WAV before decode: ${reason}. whisper-cli's reader rejects this header shape; ffmpeg reads it fine.`,
    )
  }
  if (!report) return transcodeToWav(audioPath, folder, { signal })

  // Only the progress needs the declared length, so the conversion does not wait for it.
  let declaredSec: number | null | undefined
  const probing = probes.probe(audioPath, signal).then((probe) => {
    declaredSec = probe?.duration
  })
  const onProgress = (seconds: number) => report(declaredSec ? seconds / declaredSec : 0)
  return transcodeToWav(audioPath, folder, { signal, onProgress }).finally(() => probing)
}

async function linkOrCopy(path: string, target: string): Promise<string> {
  const source = await realpath(path)
  await link(source, target).catch(() => copyFile(source, target))
  return target
}
