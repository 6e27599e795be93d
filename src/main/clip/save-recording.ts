/** Copies a whole recording to a place that the person picks. */
import { createReadStream } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { SaveRecordingRequest } from '@bridge/namespaces/recording'
import type { Db } from '@main/database/statements'
import type { OwnPath } from '@main/files/own-folders'
import { withTemporaryFolder } from '@main/files/temporary'
import { writeWholeFile } from '@main/files/whole-file'
import { runFfmpegToFile, withPartFile } from '@main/media/ffmpeg-to-file'
import { exportCut } from '@main/offline/editing/media/export-cut'
import { findReferencedMedia } from '@main/offline/recordings/audio/find-media'
import { isVideoRecording } from '@main/offline/recordings/audio/media-type'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import type { UserId } from '@shared/ids'
import { cutFileName } from '@shared/text/file-name'
import type { TimeSpan } from '@shared/time/spans'
import { buildM4aArgs, clipExtension, readKeepRange } from './arguments'
import { cutRange } from './cut-clip'
import { SaveMediaError } from './error'
import type { SaveMediaJob } from './jobs'
import { downloadRemoteMedia } from './sources'

/**
 * Also sets how often a copy reports: at most once for each chunk of this size.
 */
const READ_BYTES = 1024 * 1024

/** Returns the path of the new file. */
export function saveRecording(
  db: Db,
  userId: UserId,
  { source, ...request }: SaveRecordingRequest,
  job: SaveMediaJob,
): Promise<string> {
  // The kind of source is told by the property it carries; what remains after these two checks has
  // a `stagingId`.
  if ('remote' in source) return saveTrimmed(source, request, job)
  // The lookup may give null, which `requireMedia` refuses before any dialog opens.
  if ('ranges' in source) return saveParts(findReferencedMedia(db, userId, source.media), source.ranges, request, job)
  return saveLocal(db, userId, source, request, job)
}

type Named = Pick<SaveRecordingRequest, 'mode' | 'defaultName'>
type Source = SaveRecordingRequest['source']

async function saveParts(
  media: OwnPath | null,
  ranges: TimeSpan[],
  { mode, defaultName }: Named,
  { signal, report }: SaveMediaJob,
): Promise<string> {
  // Comes before the dialog, so that nobody picks a place for a recording that is missing or has
  // no picture.
  const input = await requireMedia(media, mode)
  const outputPath = await askForPlace(mode, defaultName, clipExtension(mode))
  const hasVideo = mode === 'video'
  await exportCut(input, ranges, outputPath, { hasVideo, signal, onProgress: (percent) => report('cut', percent) })
  return outputPath
}

async function saveLocal(
  db: Db,
  userId: UserId,
  { stagingId, durationSec, keepRange }: Extract<Source, { stagingId: unknown }>,
  { mode, defaultName }: Named,
  { signal, report }: SaveMediaJob,
): Promise<string> {
  const input = await requireMedia(findReferencedMedia(db, userId, { stagingId }), mode)
  // No range here means that the whole recording is kept, whereas `saveTrimmed` refuses a request
  // without one.
  const range = readKeepRange(keepRange)
  if (range) {
    const outputPath = await askForPlace(mode, defaultName, clipExtension(mode))
    await cutRange(input, range, { mode, outputPath }, { signal, onProgress: (percent) => report('cut', percent) })
    return outputPath
  }
  // A whole video is copied byte for byte, so it must keep the extension of its input. Audio is
  // written anew by ffmpeg and takes the extension of the audio mode.
  const outputPath = await askForPlace(mode, defaultName, mode === 'video' ? extname(input) : clipExtension('audio'))
  if (mode === 'video') await copyFile(input, outputPath, { signal, report })
  else {
    // The length only comes from the request here, as nothing is probed on this path; null stands
    // for an unknown one.
    await runFfmpegToFile({
      buildArgs: (partPath) => buildM4aArgs(input, partPath),
      outputPath,
      durationSec: durationSec ?? null,
      signal,
      onProgress: (percent) => report('cut', percent),
      emptyMessage: 'The recording has no sound.',
    })
  }
  return outputPath
}

async function saveTrimmed(
  { remote, keepRange }: Extract<Source, { remote: unknown }>,
  { mode, defaultName }: Named,
  { signal, report }: SaveMediaJob,
): Promise<string> {
  const range = readKeepRange(keepRange)
  // Thrown before the dialog and the download, so a bad range costs neither time nor traffic.
  if (!range) throw new SaveMediaError('bad_input', 'The kept part of the recording is not known.')
  // Asked before the download starts: closing the dialog then ends the job with nothing fetched.
  const outputPath = await askForPlace(mode, defaultName, clipExtension(mode))
  // The cut has to finish inside this callback, because its input lies in the temporary folder.
  await withTemporaryFolder(async (folder) => {
    const onDownload = (percent: number) => report('download', percent)
    // The percent runs from the start twice in one job, first in the phase `download` and then in
    // `cut`.
    const input = await downloadRemoteMedia(remote.url, folder, { signal, onProgress: onDownload })
    await cutRange(input, range, { mode, outputPath }, { signal, onProgress: (percent) => report('cut', percent) })
  })
  return outputPath
}

async function requireMedia(media: OwnPath | null, mode: Named['mode']): Promise<OwnPath> {
  if (!media) throw new SaveMediaError('no_source', 'The recording file is not on this computer.')
  // Audio mode passes without a look at the file. Missing sound comes out later, in the probe of
  // `cutRange` or as the empty output of ffmpeg in `saveLocal`.
  if (mode === 'video' && !(await isVideoRecording(media))) {
    throw new SaveMediaError('no_source', 'The recording has no picture.')
  }
  return media
}

/** The dialog adds a missing extension before it asks about replacing a file. */
async function askForPlace(mode: Named['mode'], title: string, extension: string): Promise<string> {
  const path = await getShell().dialogs.showSaveDialog({
    title: mainText('saveRecordingTitle'),
    defaultPath: safeRecordingFileName(title) + extension,
    filters: [{ name: mainText(mode === 'video' ? 'videoFiles' : 'audioFiles'), extensions: [extension.slice(1)] }],
    parent: getMainWindow() ?? undefined,
  })
  // Closing the dialog does not abort the signal, so the code of this error is what makes the
  // reply `cancelled`.
  if (!path) throw new SaveMediaError('cancelled', 'No place was chosen')
  return path
}

async function copyFile(input: string, outputPath: string, { signal, report }: SaveMediaJob): Promise<void> {
  const { size } = await stat(input)
  // A generator, so that the writer sets the pace: the next chunk is read when it asks for one.
  async function* read() {
    let copied = 0
    for await (const chunk of createReadStream(input, { highWaterMark: READ_BYTES, signal })) {
      yield chunk
      // Counted after the `yield`, thus once the writer has come back for more. A file of 2.5 MiB
      // read in full chunks reports 40, 80 and 100.
      copied += chunk.length
      // An empty file yields no chunk, so this never divides by zero. Large files repeat the same
      // percent many times, and the job's `report` drops the repeats.
      report('cut', Math.round((100 * copied) / size))
    }
  }
  await withPartFile(outputPath, async (draft) => {
    // Clears a draft left at this path; `force` keeps a missing one from being an error.
    await rm(draft, { force: true })
    await writeWholeFile(outputPath, read(), { draft })
  })
}

/** The title of a recording as a file name without an extension. */
export function safeRecordingFileName(title: string): string {
  // Forbidden and control characters vanish, except that a tab or line break becomes a space to
  // keep words apart. `Q1/Q2:` followed by a tab and `plan` becomes `Q1Q2 plan`.
  const name = title
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, (character) => (/\s/.test(character) ? ' ' : ''))
    .replace(/\s+/g, ' ')
    .trim()
  // Trailing dots and spaces go after the shortening, since the cut itself can leave one at the
  // end, and Windows does not keep them. A title with nothing left falls back to `Recording`.
  return cutFileName(name).replace(/[\s.]+$/, '') || 'Recording'
}
