/** Notes on their way to the cloud, which has the pictures inside their text. */
import { readAsDataUrl } from '@renderer/lib/data-url'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { LARGEST_MEETING_BODY_BYTES } from '@shared/cloud/meetings'
import { hasStoredPictures, PICTURE_DATA, STORED_PICTURES, stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { sentNotesWords } from './words'

/** Half of what the service takes in one request. */
const LARGEST_BYTES = LARGEST_MEETING_BODY_BYTES / 2
/** In pixels. The first step only encodes a picture anew, which makes a tenth of a photo or a large screen. */
const LONGEST_SIDES = [Number.POSITIVE_INFINITY, 2048, 1024]
const QUALITY = 0.85
const STORED = `${STORED_PICTURES}[\\w-]+`

/**
 * A request's body with the pictures of the notes in it. It is put together of blobs, because a text of this length stops
 * the page for seconds. Where the service would refuse all of it for its size, the pictures are made smaller.
 */
export async function jsonWithPictures(value: object, largestBytes = LARGEST_BYTES): Promise<Blob | string> {
  const json = JSON.stringify(value)
  if (!hasStoredPictures(json) && json.length <= largestBytes) return json
  const whole = join(await fillIn(json.split(new RegExp(`(${STORED})`))))
  if (whole.size <= largestBytes) return whole

  // Only now: the search for pictures inside a text of this length takes seconds.
  const pieces = json.split(new RegExp(`(${STORED}|${PICTURE_DATA.source})`))
  const parts = await fillIn(pieces)
  const { t } = getT(sentNotesWords)
  for (const longestSide of LONGEST_SIDES) {
    // One after the other: unpacked, each takes many megabytes.
    for (let index = 1; index < parts.length; index += 2) {
      const [present = '', smaller] = [parts[index], await makeSmaller(pieces[index] ?? '', longestSide)]
      if (smaller && smaller.length < sizeOf(present)) parts[index] = smaller
    }
    const body = join(parts)
    if (body.size > largestBytes) continue
    notify('info', t('notesPicturesSmallerTitle'), { body: t('notesPicturesSmallerBody'), id: 'notes-pictures' })
    return body
  }
  notify('warning', t('notesPicturesLeftOutTitle'), { body: t('notesPicturesLeftOutBody'), id: 'notes-pictures' })
  return JSON.stringify(value, (_name, part) => (typeof part === 'string' ? stripBase64ImagesForLLM(part) : part))
}

/** Every second piece is the source of a picture. */
function fillIn(pieces: string[]): Promise<(Blob | string)[]> {
  return Promise.all(pieces.map((piece, index) => (index % 2 ? readAsText(piece) : piece)))
}

function join(parts: (Blob | string)[]): Blob {
  return new Blob(parts, { type: 'application/json' })
}

function sizeOf(part: Blob | string): number {
  return typeof part === 'string' ? part.length : part.size
}

/** Elsewhere the address of a picture that is gone would mean nothing. */
async function readAsText(source: string): Promise<Blob | string> {
  if (!source.startsWith(STORED_PICTURES)) return source
  const reply = await fetch(`${source}?as=text`)
  return reply.ok ? reply.blob() : ''
}

/** Returns the text of a data URL. Decoding and encoding leave the page alone, which a data URL of this length stops. */
async function makeSmaller(source: string, longestSide: number): Promise<string | null> {
  try {
    const picture = source.startsWith(STORED_PICTURES) ? await (await fetch(source)).blob() : blobOf(source)
    const bitmap = await createImageBitmap(picture)
    const scale = Math.min(1, longestSide / Math.max(bitmap.width, bitmap.height))
    const [width, height] = [bitmap.width * scale, bitmap.height * scale].map((side) => Math.max(1, Math.round(side)))
    const canvas = new OffscreenCanvas(width ?? 1, height ?? 1)
    const resized = { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' } as const
    canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(await createImageBitmap(bitmap, resized))
    bitmap.close()
    return await readAsDataUrl(await canvas.convertToBlob({ type: 'image/webp', quality: QUALITY }))
  } catch (error) {
    console.warn('[Notes] a picture stays as large as it is:', error)
    return null
  }
}

function blobOf(dataUrl: string): Blob {
  const dataStart = dataUrl.indexOf(',') + 1
  const text = atob(dataUrl.slice(dataStart))
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return new Blob([bytes], { type: dataUrl.slice('data:'.length, dataStart).split(';')[0] })
}
