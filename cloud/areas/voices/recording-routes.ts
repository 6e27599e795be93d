/** Voices in the user's recordings: those without a name, and the user's own. */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { nameOfUser } from '@cloud/areas/account/users'
import { findMedia } from '@cloud/areas/media/media'
import { pairOf, readDirectory } from '@cloud/areas/people/directory'
import { renameSpeakers } from '@cloud/areas/speakers/speakers'
import { isPrivate, requireOwnTranscript } from '@cloud/areas/transcripts/access'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import { insertSample, listSamples } from '@cloud/areas/voices/store/samples'
import { readBody, readQuery, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { SAME_VOICE } from '@node/speakers/measure-voice'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import {
  type OwnSampleProblem,
  type SameVoicePair,
  SHORTEST_VOICE_SAMPLE,
  type UnnamedVoiceLikely,
  type UnnamedVoiceMember,
  type UnnamedVoiceNamed,
  type UnnamedVoices,
} from '@shared/cloud/voices'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { cleanSpeakerName, isOwnSpeakerName } from '@shared/speakers/names'
import { cosineSimilarity, weightedCentroid } from '@shared/speakers/vectors'
import { foldWords } from '@shared/text/fold'
import { HOUR, SECOND } from '@shared/time/durations'
import type { Context } from 'hono'
import * as z from 'zod'
import { listVoices } from './known-voices'
import type { RecordedSpeaker, RecordingVoices } from './recording-voices'
import { refuseFurtherSample } from './routes'

/** The page waits two minutes. What is measured by then is kept, so another search goes further. */
const SEARCH_MS = 90 * SECOND
/**
 * The search takes the newest ones up to this number and does not look at older recordings.
 */
const MOST_RECORDINGS = 300
/**
 * In seconds, as the transcript's duration is: 6 × 3600 = 21600.
 */
const LONGEST_RECORDING_SEC = (6 * HOUR) / SECOND

const member = z.object({ transcriptId: text(100, 1), speakerId: text(200, 1) })
/**
 * Whom the chosen voices belong to. 'you' carries no name, because it is taken from the account.
 * For 'person' the name is a fallback in case the directory has none.
 */
const target = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('you') }),
  z.object({ kind: z.literal('person'), personKey: text(300, 1), name: text(1000, 1) }),
  z.object({ kind: z.literal('name'), name: text(1000, 1) }),
])

/**
 * Keeps the transcript beside the measured speaker, since grouping must know which recording a
 * voice is from and the reply shows its title and date.
 */
interface FoundSpeaker extends RecordedSpeaker {
  transcript: TranscriptDetail
}

export function recordingVoiceRoutes({ recordings }: { recordings: RecordingVoices }) {
  return userRouter()
    .post('/self/from-recording', async (c) => {
      const { transcriptId, speakerId } = await readBody(c, { transcriptId: text(100, 1), speakerId: text(200, 1) })
      return c.json({ id: await keepOwnVoice(c, transcriptId, speakerId) })
    })

    .post('/rematch', async (c) => {
      const { transcriptId } = await readBody(c, { transcriptId: text(100, 1) })
      // Checked before queueing, because recognition runs after the reply and can then only log
      // what goes wrong.
      requireSound(c, requireOwnTranscript(c, transcriptId))
      recordings.recogniseLater(c.var.user.id, transcriptId)
      return c.json({ transcriptId, queued: true })
    })

    .get('/same-voice', (c) => {
      const { people, resolve, notSame } = readDirectory(c.var.store, c.var.user.id)
      // The user's own samples have no personKey. They are left out, as only other people can turn
      // out to be one person under two names.
      const samples = listSamples(c.var.store, c.var.user.id).filter(({ personKey }) => personKey !== null)
      const pairs = new Map<string, SameVoicePair>()
      // Each two samples are compared once: the inner loop starts behind the first one, so 4
      // samples make 6 comparisons.
      for (const [index, first] of samples.entries()) {
        for (const second of samples.slice(index + 1)) {
          const score = cosineSimilarity(first.vector, second.vector)
          // Keys are resolved before they are compared, so two samples whose stored keys lead to
          // the same person do not form a pair. The directory's name goes before the one stored
          // with the sample.
          const [a, b] = [first, second].map(({ id, personKey, name }) => {
            const key = resolve(personKey ?? '')
            return { key, name: people.get(key)?.name ?? name, profileId: id }
          }) as [SameVoicePair['a'], SameVoicePair['b']]
          const pair = pairOf(a.key, b.key)
          // The same pair key serves the map and the list of pairs that are known to be different
          // people, so both must be made by pairOf.
          if (a.key === b.key || score < SAME_VOICE || notSame.has(pair)) continue
          // Two people with several samples each meet more than once here. Only their best score
          // stays: of two passing scores 0.7 and 0.8, the pair is reported once, with 0.8.
          if (score > (pairs.get(pair)?.score ?? 0)) pairs.set(pair, { a, b, score })
        }
      }
      return c.json({ pairs: [...pairs.values()].sort((a, b) => b.score - a.score) })
    })

    .get('/unnamed-voices', async (c) => {
      const { store, user } = c.var
      const found: FoundSpeaker[] = []
      const counts = { recordings: 0, failedRecordings: 0 }
      // performance.now() does not jump when the system clock is set, so the time limit holds.
      const deadline = performance.now() + SEARCH_MS
      for (const id of listTranscriptIds(store, user.id)) {
        const transcript = getOwnTranscript(store, user.id, id)
        // After the browser has gone, the remaining rounds measure nothing.
        if (!transcript || c.req.raw.signal.aborted) continue
        // The time is checked before a measurement starts, so one that began just in time runs to
        // its end. A recording that is not reached in time gives false, and one that can't be
        // measured gives null. Both count as failed, while an empty list of speakers counts as a
        // searched recording.
        const speakers =
          performance.now() < deadline && (await recordings.measure(user.id, transcript).catch(() => null))
        if (speakers) found.push(...speakers.map((speaker) => ({ ...speaker, transcript })))
        counts[speakers ? 'recordings' : 'failedRecordings']++
      }
      // `found` stays whole, because guess compares the unnamed voices with the named speakers of
      // other recordings.
      const unnamed = found.filter(({ name }) => name === null)
      // The first member is the one who talks longest in the group, so the id stays the same
      // between searches only while that holds.
      const groups = groupVoices(unnamed).map((members) => ({
        id: `${members[0]?.transcript.id}:${members[0]?.speakerId}`,
        likely: guess(c, members, found),
        members: members.map(toMember),
      }))
      // `speakers` counts the unnamed voices before grouping: 5 voices in 2 groups give 5.
      return c.json<UnnamedVoices>({ enabled: true, ...counts, speakers: unnamed.length, groups })
    })

    .post('/unnamed-voices/name', async (c) => {
      const { members, target: chosen } = await readBody(c, { members: z.array(member).min(1).max(1000), target })
      const { store, user } = c.var
      const { people, resolve } = readDirectory(store, user.id)
      const typed = chosen.kind === 'you' ? nameOfUser(user) : chosen.name
      // A typed name goes through resolve like a key. The result decides below whether a voice of
      // this person is kept already.
      const personKey = chosen.kind === 'person' ? resolve(chosen.personKey) : resolve(typed)
      // For a known person the directory's name wins over the one that the page sent, which may be
      // outdated.
      const name = chosen.kind === 'person' ? (people.get(personKey)?.name ?? typed) : cleanSpeakerName(typed)
      // Folding leaves nothing of a name that is made of punctuation only, and such a name could
      // not be matched with a person.
      if (foldWords(name) === '') throw new Refusal(400, 'VALIDATION_ERROR', 'The name needs a letter or a digit')
      let renamed = 0
      // Each speaker is renamed on its own, so one that is gone doesn't stop the rest. With 3
      // members of which one was deleted, renamed is 2 and skipped is 1.
      for (const { transcriptId, speakerId } of members) {
        try {
          renameSpeakers(store, user.id, transcriptId, [{ id: speakerId, displayName: name }])
          renamed++
        } catch (error) {
          // It was deleted, or has got other speakers, since the search.
          if (!(error instanceof Refusal)) throw error
        }
      }
      const skipped = members.length - renamed
      // This must come after the renaming: keepOwnVoice accepts only a speaker who already has the
      // user's name. If nothing was renamed, there is nothing to learn from.
      const sample = renamed > 0 ? await sampleAfterNaming(c, chosen.kind === 'you', personKey, members) : 'none'
      return c.json<UnnamedVoiceNamed>({
        name,
        personKey: chosen.kind === 'you' ? null : personKey,
        renamed,
        skipped,
        sample,
      })
    })

    .get('/device-sample-prompt', (c) => {
      const deviceClass = readQuery(c, 'deviceClass', text(50, 1))
      const { store, user } = c.var
      const own = listSamples(store, user.id).filter(({ personKey }) => personKey === null)
      // Any stored answer counts, whatever its outcome was.
      const isAnswered = store.get(
        'SELECT 1 FROM voice_prompts WHERE user_id = ? AND device_class = ?',
        user.id,
        deviceClass,
      )
      // A sample that names no device was recorded by the application on a computer.
      const hasOne = own.some(({ device }) => (device ?? 'computer') === deviceClass)
      // Asks only a user who has a sample already, but none from this kind of device. With one
      // sample that names no device, 'phone' shows the question and 'computer' does not.
      return c.json({ show: own.length > 0 && !hasOne && !isAnswered, deviceClass })
    })

    .post('/device-sample-prompt', async (c) => {
      const { deviceClass, outcome } = await readBody(c, { deviceClass: text(50, 1), outcome: text(50, 1) })
      // A later answer for the same kind of device takes the place of the earlier one.
      c.var.store.run(
        'INSERT OR REPLACE INTO voice_prompts (user_id, device_class, outcome) VALUES (?, ?, ?)',
        c.var.user.id,
        deviceClass,
        outcome,
      )
      return c.json({ success: true })
    })

  // Adds the user's voice from one of their recordings to their samples and returns the sample's
  // id. The checks that need only the database come first, since measuring converts the sound and
  // runs a model. Each condition that isn't met throws a Refusal, which sampleAfterNaming relies
  // on to go on with the next recording.
  async function keepOwnVoice(c: Context<UserEnv>, transcriptId: string, speakerId: string): Promise<string> {
    const { store, user } = c.var
    const transcript = requireOwnTranscript(c, transcriptId)
    requireSound(c, transcript)
    if (transcript.duration > LONGEST_RECORDING_SEC) throw refusal('TOO_LONG', 'This recording is too long.')
    // A further sample is compared with the voice that the user recorded themselves, so there must
    // be a main one.
    if (!listSamples(store, user.id).some(({ isMain }) => isMain))
      throw refusal('NO_SELF', 'Record your own voice first.')
    // The caller may send the id of the speaker's row or a label. The same test serves the
    // transcript's speakers, which have `id`, and the measured ones, which have `speakerId`.
    const isMeant = (speaker: { id?: string; speakerId?: string; label: string }) =>
      [speaker.id, speaker.speakerId, speaker.label].includes(speakerId)
    // The name is the user's own statement that this is their voice. Without it, another speaker's
    // voice could be stored with no yes from that person.
    if (!isOwnSpeakerName(transcript.speakers.find(isMeant)?.displayName, user))
      throw refusal('NOT_NAMED', 'This speaker does not have your name.')
    // A recording gives at most one sample, so a repeated call returns the first one's id. The
    // lookup compares the JSON text, so the consent object saved below must keep exactly this
    // shape, or the same recording is added again.
    const known = store.get<{ id: string }>(
      "SELECT id FROM voice_samples WHERE user_id = ? AND method = 'recording' AND consent_json = ?",
      user.id,
      JSON.stringify({ transcriptId }),
    )
    if (known) return known.id
    const speaker = (await recordings.measure(user.id, transcript)).find(isMeant)
    // There is no speaker here if measure left them out, for example for too little speech. One
    // who was measured can still have less than a stored sample needs.
    if (!speaker || speaker.speechSec < SHORTEST_VOICE_SAMPLE) {
      throw refusal('NOT_ENOUGH_SPEECH', 'You talk too little in this recording.')
    }
    // The samples are read again, because measuring takes a while in which some may have been
    // added or deleted.
    refuseFurtherSample(listSamples(store, user.id), speaker.vector)
    // A personKey of null marks the sample as the user's own. Own samples carry no name, as it is
    // read from the account when needed.
    return insertSample(store, user.id, {
      personKey: null,
      name: '',
      method: 'recording',
      vector: speaker.vector,
      seconds: speaker.speechSec,
      consent: { transcriptId },
    })
  }

  /** The user's voice is known better from now on. For anybody else, only their own yes allows that. */
  async function sampleAfterNaming(
    c: Context<UserEnv>,
    isUser: boolean,
    personKey: string,
    members: z.infer<typeof member>[],
  ): Promise<UnnamedVoiceNamed['sample']> {
    const samples = listVoices(c.var.store, c.var.user.id)
    // Nothing is stored for another person. The page only learns whether their voice is kept
    // already or whether they have to be asked.
    if (!isUser) return samples.some((sample) => sample.personKey === personKey) ? 'none' : 'needs_consent'
    // One new sample is enough, so the first recording that qualifies ends the loop. If the first
    // has too little speech and the second enough, the second is used.
    for (const { transcriptId, speakerId } of members) {
      // A refusal only rules out this recording. Any other error ends the request.
      const id = await keepOwnVoice(c, transcriptId, speakerId).catch((error: unknown) => {
        if (error instanceof Refusal) return null
        throw error
      })
      if (id) return 'queued'
    }
    return 'none'
  }
}

/** Voices that sound like one person, the most talkative first. Two speakers of one recording are two people. */
function groupVoices(speakers: FoundSpeaker[]): FoundSpeaker[][] {
  // `voice` is the average of the members' vectors and has to be renewed whenever a member joins.
  const groups: { members: FoundSpeaker[]; voice: number[] }[] = []
  // Each voice joins the closest group or starts one, and is not moved later, so the order
  // matters. Starting with those who talk longest lets the short ones be compared with voices
  // measured from more speech.
  for (const speaker of speakers.toSorted((a, b) => b.speechSec - a.speechSec)) {
    // Groups that already hold a speaker of this recording are left out, however alike the voices
    // are. If two speakers of one recording both resemble a group, the first joins it and the
    // second goes elsewhere or starts a new group.
    const [closest] = groups
      .filter(({ members }) => members.every(({ transcript }) => transcript.id !== speaker.transcript.id))
      .map((group) => ({ group, score: cosineSimilarity(group.voice, speaker.vector) }))
      .sort((a, b) => b.score - a.score)
    if (!closest || closest.score < SAME_VOICE) groups.push({ members: [speaker], voice: speaker.vector })
    else {
      const { group } = closest
      group.members.push(speaker)
      // Weighted by speech, so a member with 30 seconds counts three times as much as one with 10.
      group.voice = centroidOf(group.members)
    }
  }
  const speechOf = (members: FoundSpeaker[]) => members.reduce((sum, { speechSec }) => sum + speechSec, 0)
  // Members are from different recordings, so the length is the number of recordings, and it goes
  // before speech: three recordings with 20 seconds each come before one with 600. Speech decides
  // only between groups of equal length.
  return groups.map(({ members }) => members).sort((a, b) => b.length - a.length || speechOf(b) - speechOf(a))
}

/** By the voices that the user keeps, and by the speakers who have a name in another recording. */
function guess(c: Context<UserEnv>, members: FoundSpeaker[], found: FoundSpeaker[]): UnnamedVoiceLikely | null {
  const { store, user } = c.var
  const { people, resolve } = readDirectory(store, user.id)
  // The whole group is compared as one voice, which evens out a single poor recording.
  const voice = centroidOf(members)
  const ownName = foldWords(nameOfUser(user))
  // Own samples are stored with an empty name. As null it is passed over by the fallbacks in the
  // last line.
  const stored = listSamples(store, user.id).map((sample) => ({ ...sample, name: sample.name || null }))
  // Speakers in recordings have no personKey, so the folded name stands in for it. That is also
  // the form in which it is compared with ownName.
  const named = found.flatMap(({ name, vector }) => (name ? [{ name, vector, personKey: foldWords(name) }] : []))
  const [best] = [...stored, ...named]
    .map(({ name, personKey, vector }) => ({ name, personKey, score: cosineSimilarity(voice, vector) }))
    .sort((a, b) => b.score - a.score)
  // Covers both a user with nothing to compare with and a best match that is not close enough.
  if (!best || best.score < SAME_VOICE) return null
  // The user is recognised either by an own sample, which has no personKey, or by a speaker who
  // has the user's name in another recording.
  if (best.personKey === null || best.personKey === ownName) return { kind: 'you' }
  const personKey = resolve(best.personKey)
  // The name comes from the directory, else from the sample or recording that matched, else the
  // key itself is shown.
  return { kind: 'person', personKey, name: people.get(personKey)?.name ?? best.name ?? personKey }
}

/**
 * The vector is left behind here, so no voice measurements reach the page.
 */
function toMember({ transcript, speakerId, label, speechSec, clip, snippets }: FoundSpeaker): UnnamedVoiceMember {
  const { id: transcriptId, mediaId, fileName: title, createdAt: recordedAt } = transcript
  return { transcriptId, mediaId, title, recordedAt, speakerId, label, speechSec, clip, snippets }
}

/**
 * Each vector counts by the seconds of speech it stands for. The groups passed in have at least
 * one member.
 */
function centroidOf(members: FoundSpeaker[]): number[] {
  return weightedCentroid(members.map(({ vector, speechSec }) => ({ v: vector, weight: speechSec }))) ?? []
}

/** Newest first, of those whose sound is in the account. */
function listTranscriptIds(store: Store, userId: string): string[] {
  // Takes finished transcripts that are not deleted and have a stored file. The excluded scopes
  // match what requireSound refuses for a single recording.
  const rows = store.all<{ id: string }>(
    `SELECT transcripts.id FROM work_sessions AS session
     JOIN transcripts ON transcripts.session_id = session.id JOIN media ON media.id = media_id
     WHERE user_id = ? AND deleted_at IS NULL AND sync_scope NOT IN ('private', 'local', 'text', 'synced')
       AND storage_path IS NOT NULL AND transcripts.status = 'completed'
     ORDER BY created_at DESC LIMIT ?`,
    userId,
    MOST_RECORDINGS,
  )
  return rows.map(({ id }) => id)
}

/**
 * A private recording is refused first, so the user reads the real reason and not that sound is
 * missing. Otherwise the scope must allow sound and the file must be there, as measure reads that
 * same file.
 */
function requireSound(c: Context<UserEnv>, transcript: TranscriptDetail): void {
  const { mediaId, syncScope } = transcript
  if (isPrivate(transcript)) throw refusal('PRIVATE', FAILURE_SENTENCES.recordingPrivate)
  const hasSound =
    syncScope !== 'text' && syncScope !== 'synced' && findMedia(c.var.store, c.var.user.id, mediaId)?.file
  if (!hasSound) throw refusal('NO_AUDIO', 'The account has no sound of this recording.')
}

/**
 * The type limits the codes to those that the pages know for this task. All of them are conflicts
 * with the present state, hence 409.
 */
function refusal(code: OwnSampleProblem, message: string): Refusal {
  return new Refusal(409, code, message)
}
