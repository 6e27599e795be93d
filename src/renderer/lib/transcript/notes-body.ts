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
const JPEG_QUALITY = 0.85

/**
 * A request's body with the pictures of the notes in it. It is put together of blobs, because a text of this length stops
 * the page for seconds. Where the service would refuse all of it for its size, the pictures are made smaller.
 */
export async function jsonWithPictures(value: object, largestBytes = LARGEST_BYTES): Promise<Blob | string> {
  const json = JSON.stringify(value)
  if (!hasStoredPictures(json) && json.length <= largestBytes) return json
  const pieces = json.split(new RegExp(`(${STORED_PICTURES}[\\w-]+|${PICTURE_DATA.source})`))
  const parts = await Promise.all(pieces.map((piece, index) => (index % 2 ? readAsText(piece) : piece)))
  const join = () => new Blob(parts, { type: 'application/json' })
  if (join().size <= largestBytes) return join()

  const { t } = getT(sentNotesWords)
  for (const longestSide of LONGEST_SIDES) {
    // One after the other: unpacked, each takes many megabytes.
    for (let index = 1; index < parts.length; index += 2) {
      parts[index] = await makeSmaller(parts[index] ?? '', longestSide)
    }
    if (join().size > largestBytes) continue
    notify('info', t('notesPicturesSmallerTitle'), { body: t('notesPicturesSmallerBody'), id: 'notes-pictures' })
    return join()
  }
  notify('warning', t('notesPicturesLeftOutTitle'), { body: t('notesPicturesLeftOutBody'), id: 'notes-pictures' })
  return JSON.stringify(value, (_name, part) => (typeof part === 'string' ? stripBase64ImagesForLLM(part) : part))
}

/** Elsewhere the address of a picture that is gone would mean nothing. */
async function readAsText(source: string): Promise<Blob | string> {
  if (!source.startsWith(STORED_PICTURES)) return source
  const reply = await fetch(`${source}?as=text`)
  return reply.ok ? reply.blob() : ''
}

/** Takes and returns the text of a data URL. */
async function makeSmaller(picture: Blob | string, longestSide: number): Promise<Blob | string> {
  const image = new Image()
  image.src = typeof picture === 'string' ? picture : await picture.text()
  const isReadable = await image.decode().then(
    () => true,
    () => false,
  )
  if (!isReadable) return picture
  const { naturalWidth, naturalHeight } = image
  const scale = Math.min(1, longestSide / Math.max(naturalWidth, naturalHeight))
  const [width, height] = [naturalWidth, naturalHeight].map((side) => Math.max(1, Math.round(side * scale)))
  const canvas = new OffscreenCanvas(width ?? 1, height ?? 1)
  const context = canvas.getContext('2d')
  if (!context) return picture
  // A JPEG shows in black what is transparent.
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const smaller = await readAsDataUrl(await canvas.convertToBlob({ type: 'image/jpeg', quality: JPEG_QUALITY }))
  const size = typeof picture === 'string' ? picture.length : picture.size
  return smaller.length < size ? smaller : picture
}
