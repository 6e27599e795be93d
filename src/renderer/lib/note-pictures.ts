/** The pictures in a meeting's notes, which are stored beside them. */
import { LARGEST_MEETING_BODY_BYTES } from '@shared/cloud/meetings'
import { hasStoredPictures, STORED_PICTURES, stripBase64ImagesForLLM } from '@shared/notes/pictures'
import { desktop } from './desktop'

/** Half of what the service takes in one request. */
export const LARGEST_CLOUD_NOTES_BYTES = LARGEST_MEETING_BODY_BYTES / 2

/** `picture` is a file, or the Base64 of one. Returns the source for the notes, which have the picture from now on. */
export async function storePicture(meetingSessionId: string, type: string, picture: Blob | string): Promise<string> {
  const headers = { 'Content-Type': typeof picture === 'string' ? `${type};base64` : type }
  const address = STORED_PICTURES + encodeURIComponent(meetingSessionId)
  const reply = await fetch(address, { method: 'POST', headers, body: picture })
  if (!reply.ok) throw new Error(`The picture was not stored: ${reply.status}`)
  return reply.text()
}

/** For notes that leave the application or outlive their meeting: the pictures themselves in place of their addresses. */
export async function withPictures(markdown: string): Promise<string> {
  return hasStoredPictures(markdown) ? desktop.notes.withPictures(markdown) : markdown
}

/**
 * A request's body with the pictures of the notes in it. It is put together of blobs, because a text of this length stops
 * the page for seconds. Pictures that would make the service refuse all of it are left out.
 */
export async function jsonWithPictures(value: object): Promise<Blob | string> {
  const json = JSON.stringify(value)
  if (!hasStoredPictures(json)) return json
  const pieces = json.split(new RegExp(`(${STORED_PICTURES}[\\w-]+)`))
  const type = 'application/json'
  const whole = new Blob(await Promise.all(pieces.map((piece, index) => (index % 2 ? readAsText(piece) : piece))), {
    type,
  })
  if (whole.size <= LARGEST_CLOUD_NOTES_BYTES) return whole
  return JSON.stringify(value, (_name, part) => (typeof part === 'string' ? stripBase64ImagesForLLM(part) : part))
}

/** The picture itself in place of its address, at once, since a clipboard is filled before the key press ends. */
export function readPictureNow(source: string): string {
  if (!source.startsWith(STORED_PICTURES)) return source
  const request = new XMLHttpRequest()
  request.open('GET', `${source}?as=text`, false)
  request.send()
  return request.status === 200 ? request.responseText : ''
}

/** Elsewhere the address of a picture that is gone would mean nothing. */
async function readAsText(source: string): Promise<Blob | string> {
  const reply = await fetch(`${source}?as=text`)
  return reply.ok ? reply.blob() : ''
}
