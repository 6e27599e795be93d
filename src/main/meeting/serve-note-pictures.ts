/** Pages send and fetch pictures as ordinary requests: the browser streams them, while a large message stops a page. */
import { getDatabase } from '@main/database/connection'
import { isOfForgottenRecording } from '@main/database/local/forget-recording'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { ensureMeetingSessionExists, isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { addNotePicture, dataUrlOf, getNotePicture } from '@main/database/meetings/note-pictures'
import { type Db, transaction } from '@main/database/statements'
import { getCurrentUserId } from '@main/session'
import { getShell } from '@main/shell'
import { STORED_PICTURES } from '@shared/notes/pictures'

export function serveNotePictures(): void {
  getShell().pages.route(STORED_PICTURES, async (request) => {
    const { pathname, searchParams } = new URL(request.url)
    const id = decodeURIComponent(pathname.slice(STORED_PICTURES.length))
    const reply = request.method === 'POST' ? await store(id, request) : read(id, searchParams.get('as') === 'text')
    return reply ?? new Response(null, { status: 404 })
  })
}

/** Like the notes themselves, it needs no user. The type `image/png;base64` is that of a text. */
async function store(meetingId: string, request: Request): Promise<Response | null> {
  const [, type, isText] = /^(image\/[\w.+-]+)(;base64)?$/.exec(request.headers.get('Content-Type') ?? '') ?? []
  if (!type || !meetingId) return null
  const data = isText ? Buffer.from(await request.text(), 'base64') : Buffer.from(await request.arrayBuffer())
  const [db, userId] = [getDatabase(), getCurrentUserId()]
  if (userId && isMeetingOfAnotherUser(db, userId, meetingId)) return null
  if (isOfForgottenRecording(db, meetingId)) return null
  return new Response(addToNotes(db, meetingId, { type, data }))
}

/** At their end, until the page says where it stands. So after a crash the notes have every picture that got here. */
function addToNotes(db: Db, meetingId: string, picture: { type: string; data: Buffer }): string {
  return transaction(db, () => {
    ensureMeetingSessionExists(db, meetingId)
    const source = addNotePicture(db, meetingId, picture)
    const notes = getMeetingNotes(db, meetingId)?.raw_content ?? ''
    saveMeetingNotes(db, meetingId, { rawContent: `${notes}\n\n![](${source})`.trimStart() })
    return source
  })
}

function read(id: string, asText: boolean): Response | null {
  const [db, userId] = [getDatabase(), getCurrentUserId()]
  const picture = userId && getNotePicture(db, id)
  if (!picture || isMeetingOfAnotherUser(db, userId, picture.meeting_session_id)) return null
  if (asText) return new Response(dataUrlOf(picture))
  return new Response(new Uint8Array(picture.data), { headers: { 'Content-Type': picture.type } })
}
