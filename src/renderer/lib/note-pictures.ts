/** The pictures in a meeting's notes, which are stored beside them. */
import { hasStoredPictures, STORED_PICTURES } from '@shared/notes/pictures'
import { desktop } from './desktop'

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

/** The picture itself in place of its address, at once, since a clipboard is filled before the key press ends. */
export function readPictureNow(source: string): string {
  if (!source.startsWith(STORED_PICTURES)) return source
  const request = new XMLHttpRequest()
  request.open('GET', `${source}?as=text`, false)
  request.send()
  return request.status === 200 ? request.responseText : ''
}
