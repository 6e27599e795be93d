/*
 * Tells which content type a media file is served with, and whether it holds a picture. For most
 * files the extension decides. A `.webm` or `.mkv` can be either sound or film, so the start of
 * the file is searched for a video track.
 */
import { open } from 'node:fs/promises'
import { extname } from 'node:path'
import { SCREEN_VIDEO_NAME_SUFFIX } from '@main/database/local/audio-paths'

const MEDIA_TYPES: Record<string, string> = {
  '.aac': 'audio/mp4',
  '.asf': 'video/x-ms-asf',
  '.avi': 'video/x-msvideo',
  '.flac': 'audio/flac',
  '.m4a': 'audio/mp4',
  '.m4v': 'video/mp4',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.mpeg': 'video/mpeg',
  '.mpg': 'video/mpeg',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.png': 'image/png',
  '.wav': 'audio/wav',
  '.webm': 'audio/webm',
  '.wmv': 'video/x-ms-wmv',
}

export const VIDEO_EXTENSIONS = ['.mp4', '.mov', '.m4v', '.avi', '.wmv', '.asf', '.mpeg', '.mpg']

/** Such a file may or may not hold a picture. */
const MATROSKA_SUBTYPES: Record<string, string> = { '.webm': 'webm', '.mkv': 'x-matroska' }

/** The list of tracks stands before the first frame. */
const HEADER_BYTES = 64 * 1024

/** A track's CodecID element: its id, a length of one byte, and a name such as V_VP9. */
const VIDEO_CODEC_ELEMENT = /\x86[\x83-\xa0]V_[A-Z]/

export async function mediaTypeOf(path: string): Promise<string> {
  return (await matroskaContentType(path)) ?? mimeForExtension(path)
}

export async function isVideoRecording(path: string): Promise<boolean> {
  // The names are tried first, so these files are never opened: an `.mp4` counts as video even if
  // it holds only sound.
  if (VIDEO_EXTENSIONS.includes(extensionOf(path)) || path.endsWith(`${SCREEN_VIDEO_NAME_SUFFIX}.webm`)) return true
  if (!MATROSKA_SUBTYPES[extensionOf(path)]) return false
  // A file that can't be read counts as sound and raises no error here.
  const header = await readHeader(path).catch(() => null)
  // Latin-1 turns each byte into one character, so the pattern can match raw bytes. V_VP9 has five
  // letters and thus follows the bytes 86 85.
  return header !== null && VIDEO_CODEC_ELEMENT.test(header.toString('latin1'))
}

function mimeForExtension(path: string): string {
  return MEDIA_TYPES[extensionOf(path)] ?? 'application/octet-stream'
}

async function matroskaContentType(path: string): Promise<string | null> {
  const subtype = MATROSKA_SUBTYPES[extensionOf(path)]
  return subtype ? `${(await isVideoRecording(path)) ? 'video' : 'audio'}/${subtype}` : null
}

async function readHeader(path: string): Promise<Buffer> {
  const file = await open(path, 'r')
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEADER_BYTES), 0, HEADER_BYTES, 0)
    // A file shorter than the buffer leaves zeros behind its content, which are cut off here.
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

function extensionOf(path: string): string {
  return extname(path).toLowerCase()
}
