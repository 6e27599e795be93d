/** What is written beside a meeting: its notes and its chat. */
import { meetingChat } from '@bridge/namespaces/meeting-chat'
import { notes } from '@bridge/namespaces/notes'
import { bytes, id } from '@bridge/schemas/common'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import {
  clearChatMessages,
  deleteChatMessage,
  listChatMessages,
  saveChatMessage,
} from '@main/database/meetings/meeting-chat'
import {
  deleteMeetingNotes,
  getMeetingNotes,
  lineTimesForTranscript,
  listMeetingsWithNotes,
  saveMeetingNotes,
} from '@main/database/meetings/meeting-notes'
import { ensureMeetingSessionExists, isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { addNotePicture, getNotePicture, withPictures } from '@main/database/meetings/note-pictures'
import { type Db, transaction } from '@main/database/statements'
import { serveMedia } from '@main/offline/recordings/audio/serve-media'
import { valueOr } from '@main/replies'
import { type Run, serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import * as z from 'zod'

const MAX_LISTED_KEYS = 500

const text = z.string()
const pictureType = z.string().regex(/^image\/[\w.+-]+$/)
const plainKeys = z
  .array(z.unknown())
  .transform((keys) => keys.filter(isPlainKey).slice(0, MAX_LISTED_KEYS))
  .catch([])

export function serveNotes(): void {
  serve(notes, {
    save: {
      args: [id, text, text.optional().catch(undefined)],
      run: saving((db, key, rawContent, lineTimesJson) => saveMeetingNotes(db, key, { rawContent, lineTimesJson })),
    },
    addPicture: { args: [id, pictureType, z.union([bytes, text])], run: writing(addPicture) },
    withPictures: { args: [text], run: forUser((db, _userId, markdown) => withPictures(db, markdown)) },
    saveEnhanced: {
      args: [id, text, text, id.nullish()],
      run: saving((db, key, enhancedContent, sectionsJson, templateId) => {
        const rawContent = getMeetingNotes(db, key)?.raw_content ?? ''
        saveMeetingNotes(db, key, { rawContent, enhancedContent, sectionsJson, templateId })
      }),
    },
    load: { args: [id], run: forOwner(getMeetingNotes) },
    lineTimes: { args: [id], run: valueOr(null, forUser(lineTimesForTranscript)) },
    listSessionsWithContent: { args: [plainKeys], run: valueOr([], forUser(listOwnMeetingsWithNotes)) },
    delete: { args: [id], run: forOwner((db, key) => ({ deleted: deleteMeetingNotes(db, key) })) },
  })
  serveMedia('note-picture', (db, userId, { pictureId }) => {
    const picture = getNotePicture(db, pictureId)
    if (!picture || isMeetingOfAnotherUser(db, userId, picture.meeting_session_id)) return null
    return new Response(new Uint8Array(picture.data), { headers: { 'Content-Type': picture.type } })
  })
  serve(meetingChat, {
    saveMessage: {
      args: [id, id, text, text],
      run: saving((db, key, id, role, content) => saveChatMessage(db, key, { id, role, content })),
    },
    loadMessages: { args: [id], run: forOwner(listChatMessages) },
    deleteMessage: { args: [id, id], run: forOwner(deleteChatMessage) },
    clearMessages: { args: [id], run: forOwner(clearChatMessages) },
  })
}

function forOwner<Args extends unknown[], Reply>(
  work: (db: Db, key: string, ...args: Args) => NoInfer<Reply>,
): Run<[string, ...Args], Reply> {
  return forUser((db, userId, key, ...args) => {
    refuseForeignMeeting(db, userId, key)
    return work(db, key, ...args)
  })
}

function saving<Args extends unknown[]>(save: (db: Db, key: string, ...args: Args) => void) {
  return writing((db, key, ...args: Args) => {
    save(db, key, ...args)
    return { saved: true as const }
  })
}

/** Needs no user: a session that ran out in mid-meeting must not cost the person what they typed. */
function writing<Args extends unknown[], Reply>(
  write: (db: Db, key: string, ...args: Args) => Reply,
): Run<[string, ...Args], Reply> {
  return (_caller, key, ...args) => {
    const db = getDatabase()
    const userId = getCurrentUserId()
    if (userId) refuseForeignMeeting(db, userId, key)
    return write(db, key, ...args)
  }
}

/** After a crash, the notes have every picture that got here, wherever its page was with it. */
function addPicture(db: Db, key: string, type: string, data: Uint8Array | string): string {
  const file =
    typeof data === 'string' ? Buffer.from(data, 'base64') : Buffer.from(data.buffer, data.byteOffset, data.length)
  return transaction(db, () => {
    ensureMeetingSessionExists(db, key)
    const source = addNotePicture(db, key, { type, data: file })
    const notes = getMeetingNotes(db, key)?.raw_content ?? ''
    saveMeetingNotes(db, key, { rawContent: `${notes}\n\n![](${source})`.trimStart() })
    return source
  })
}

function refuseForeignMeeting(db: Db, userId: UserId, key: string): void {
  if (isMeetingOfAnotherUser(db, userId, key)) throw new AppError('UNAUTHORIZED', 'Unauthorized')
}

function listOwnMeetingsWithNotes(db: Db, userId: UserId, keys: string[]): string[] {
  return listMeetingsWithNotes(db, keys).filter((key) => !isMeetingOfAnotherUser(db, userId, key))
}

function isPlainKey(key: unknown): key is string {
  return typeof key === 'string' && /^[\w-]+$/.test(key)
}
