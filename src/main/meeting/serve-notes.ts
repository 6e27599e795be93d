/** What is written beside a meeting: its notes and its chat. */
import { meetingChat } from '@bridge/namespaces/meeting-chat'
import { notes } from '@bridge/namespaces/notes'
import { id } from '@bridge/schemas/common'
import { notifyOutboundEnqueued } from '@main/cloud/enqueued'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { isOfForgottenRecording } from '@main/database/local/forget-recording'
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
import { isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import { withPictures } from '@main/database/meetings/note-pictures'
import type { Db } from '@main/database/statements'
import { valueOr } from '@main/replies'
import { type Run, serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import * as z from 'zod'

const MAX_LISTED_KEYS = 500

const text = z.string()
/**
 * Bad keys are dropped one by one and the limit is applied afterwards, so they take no place in
 * it. Anything but an array becomes an empty list.
 */
const plainKeys = z
  .array(z.unknown())
  .transform((keys) => keys.filter(isPlainKey).slice(0, MAX_LISTED_KEYS))
  .catch([])

/**
 * Saves go through saving, which works without a user, while load and delete go through forOwner
 * and reject for a foreign meeting. Line times of the wrong type become undefined, so the typed
 * text is still saved and the stored times stay.
 */
export function serveNotes(): void {
  serve(notes, {
    save: {
      args: [id, text, text.optional().catch(undefined)],
      run: saving((db, key, rawContent, lineTimesJson) => saveMeetingNotes(db, key, { rawContent, lineTimesJson })),
    },
    withPictures: { args: [text], run: forUser((db, _userId, markdown) => withPictures(db, markdown)) },
    saveEnhanced: {
      args: [id, text, text, id.nullish(), text.nullish()],
      run: saving((db, key, enhancedContent, sectionsJson, templateId, wordsCutAt) => {
        // Saving needs a typed text too, so the stored one is handed back unchanged, or an empty
        // one if there are no notes yet.
        const rawContent = getMeetingNotes(db, key)?.raw_content ?? ''
        saveMeetingNotes(db, key, { rawContent, enhancedContent, sectionsJson, templateId, wordsCutAt })
      }),
    },
    load: { args: [id], run: forOwner(getMeetingNotes) },
    lineTimes: { args: [id], run: valueOr(null, forUser(lineTimesForTranscript)) },
    listSessionsWithContent: { args: [plainKeys], run: valueOr([], forUser(listOwnMeetingsWithNotes)) },
    delete: { args: [id], run: forOwner((db, key) => ({ deleted: deleteMeetingNotes(db, key) })) },
  })
  // Within saveMessage's run, id is the message's id and hides the imported schema of the same
  // name.
  serve(meetingChat, {
    saveMessage: {
      args: [id, id, text, text],
      run: saving((db, key, id, role, content) => saveChatMessage(db, key, { id, role, content })),
    },
    loadMessages: { args: [id], run: forOwner(listChatMessages) },
    deleteMessage: { args: [id, id], run: deleting(deleteChatMessage) },
    clearMessages: { args: [id], run: deleting(clearChatMessages) },
  })
}

/**
 * NoInfer keeps Reply from being taken from the work, so the work is checked against the reply its
 * caller expects.
 */
function forOwner<Args extends unknown[], Reply>(
  work: (db: Db, key: string, ...args: Args) => NoInfer<Reply>,
): Run<[string, ...Args], Reply> {
  return forUser((db, userId, key, ...args) => {
    refuseForeignMeeting(db, userId, key)
    return work(db, key, ...args)
  })
}

/** The cloud hears of it at once: its recording may open next. */
function deleting<Args extends unknown[]>(
  work: (db: Db, userId: UserId, key: string, ...args: Args) => void,
): Run<[string, ...Args], void> {
  return forUser((db, userId, key, ...args) => {
    // Has to come first: the work receives only the key and cannot tell whose meeting it is.
    refuseForeignMeeting(db, userId, key)
    work(db, userId, key, ...args)
    // Reached only if the deletion did not throw.
    notifyOutboundEnqueued()
  })
}

/** Needs no user: a session that ran out in mid-meeting must not cost the person what they typed. */
function saving<Args extends unknown[]>(
  save: (db: Db, key: string, ...args: Args) => void,
): Run<[string, ...Args], { saved: true }> {
  return (_caller, key, ...args) => {
    const db = getDatabase()
    // Read at each save and not once at the start, since the user can change while the pages stay
    // open.
    const userId = getCurrentUserId()
    if (userId) refuseForeignMeeting(db, userId, key)
    // A late save for a forgotten recording is dropped, yet the page is still told it was saved.
    // Storing it would bring the deleted recording back.
    if (!isOfForgottenRecording(db, key)) save(db, key, ...args)
    return { saved: true }
  }
}

/**
 * A key without any meeting passes, which lets notes be saved before their meeting exists.
 */
function refuseForeignMeeting(db: Db, userId: UserId, key: string): void {
  if (isMeetingOfAnotherUser(db, userId, key)) throw new AppError('UNAUTHORIZED', 'Unauthorized')
}

/**
 * Filters instead of throwing, so one foreign key does not cost the caller the rest of the list.
 */
function listOwnMeetingsWithNotes(db: Db, userId: UserId, keys: string[]): string[] {
  return listMeetingsWithNotes(db, keys).filter((key) => !isMeetingOfAnotherUser(db, userId, key))
}

/**
 * Letters, digits, underscores and hyphens only: stand-up passes, while local-staging:a fails on
 * its colon, and so does an empty key.
 */
function isPlainKey(key: unknown): key is string {
  return typeof key === 'string' && /^[\w-]+$/.test(key)
}
