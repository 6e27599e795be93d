/*
 * Asks where a film should go and copies it there as a stream, so a long film need not fit in
 * memory.
 */
import { createReadStream } from 'node:fs'
import { extname } from 'node:path'
import { exportStamp } from '@main/files/export-stamp'
import { writeWholeFile } from '@main/files/whole-file'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import type { ShellWindow } from '@shell/api'

/** Returns the path that the person chose, or null. */
export async function saveVideo(filmPath: string, parent: ShellWindow): Promise<string | null> {
  // Includes the dot, as in ".webm": the suggested name needs it, while the filter takes the
  // ending without it.
  const extension = extname(filmPath)
  const filePath = await getShell().dialogs.showSaveDialog({
    title: mainText('saveVideoButton'),
    defaultPath: mainText('videoFileName', exportStamp(new Date())).replace(/[\\/:*?"<>|]/g, '-') + extension,
    filters: [
      { name: mainText(extension === '.mp4' ? 'mp4VideoFilter' : 'videoFiles'), extensions: [extension.slice(1)] },
    ],
    parent,
  })
  // A cancelled dialog gives no path, and then nothing is written.
  if (filePath) await writeWholeFile(filePath, createReadStream(filmPath))
  return filePath
}
