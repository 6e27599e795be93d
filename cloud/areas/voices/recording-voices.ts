/** Compares the speakers of recordings with each other and with the voices that a user keeps. */

import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { getUser, nameOfUser } from '@cloud/areas/account/users'
import { findMedia } from '@cloud/areas/media/media'
import { renameSpeakers } from '@cloud/areas/speakers/speakers'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import { addRecognised, wasNameTakenBack } from '@cloud/areas/voices/store/recognised'
import { markMatched, type VoiceSample } from '@cloud/areas/voices/store/samples'
import type { Store } from '@cloud/store/store'
import { runFfmpegAt } from '@node/processes/ffmpeg'
import { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { SPEECH_WAV_ARGS } from '@node/speech/wav-file'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { ACCOUNT_VOICE_THRESHOLDS, voiceMatchRule } from '@shared/live-speakers/stored-voices'
import { isPlaceholderName, sameSpeakerLabel, speakerLabelText } from '@shared/speakers/labels'
import { namesOfSpeakers, speakerNameFor } from '@shared/speakers/names'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { cosineSimilarity } from '@shared/speakers/vectors'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'
import { lengthOf, sortedByStart, type TimeSpan, totalLength } from '@shared/time/spans'
import { listVoices } from './known-voices'
import type { VoiceMeter } from './sound'

export interface RecordedSpeaker {
  /** The id of the speaker's row, or the label of a voice that has none. */
  speakerId: string
  /**
   * The label in the transcript's segments. Recognition looks up names by it, while speakerId is
   * what renaming needs.
   */
  label: string
  /** Null for one whom nobody has named. */
  name: string | null
  /**
   * All counted turns together, which can be far more than the part that was measured.
   */
  speechSec: Seconds
  /** The longest stretch in which only they talk. */
  clip: TimeSpan
  snippets: string[]
  /**
   * Measured from the chosen turns, at most MOST_SPEECH seconds of them.
   */
  vector: number[]
}

interface Needs {
  store: Store
  storage: ObjectStorage
  /**
   * Each measurement makes a folder of its own in here and removes it at the end.
   */
  workDir: string
  findModels(): { ffmpeg: string }
  meter: VoiceMeter
}

/**
 * Shorter turns are ignored, both for the total and for the measurement.
 */
const SHORTEST_TURN: Seconds = 1
/**
 * Someone with less than this in total is not measured at all.
 */
const LEAST_SPEECH: Seconds = 4
/** More says nothing new about a voice. */
const MOST_SPEECH: Seconds = 30
const MOST_SNIPPETS = 3
/** A person's voice must lead everybody else's by so much to name a speaker. */
const LEAD = 0.05

/**
 * Measurements are shared: whoever asks about an unchanged recording gets the same promise.
 * Recognitions run one after the other in a single chain, and each reads the database afresh when
 * its turn comes, since much can change while it waits.
 */
export class RecordingVoices {
  /** In memory only: nobody in a recording has agreed to have their voice stored. */
  readonly #measured = new Map<string, { key: string; speakers: Promise<RecordedSpeaker[]> }>()
  /**
   * The end of the chain. Each new recognition is attached to it and then takes its place.
   */
  #lastRecognition: Promise<void> = Promise.resolve()
  /** The latest one of each recording that still waits or runs. */
  readonly #recognitions = new Map<string, Promise<void>>()
  /**
   * Ends a running conversion and keeps waiting recognitions from starting.
   */
  readonly #stopped = new AbortController()

  constructor(private readonly needs: Needs) {}

  /** The speakers who talk long enough. Rejects when the account has no sound of the recording, or it can't be read. */
  measure(userId: string, transcript: TranscriptDetail): Promise<RecordedSpeaker[]> {
    const turns = turnsOf(transcript)
    // The results contain names, so a renamed speaker has to lead to a new measurement. So does a
    // changed amount of speech under any label, for instance after lines were given to somebody
    // else.
    const key = JSON.stringify([transcript.speakers, [...turns].map(([label, spans]) => [label, totalLength(spans)])])
    const known = this.#measured.get(transcript.id)
    // The promise is returned even while it is pending, so two callers at the same time cause one
    // measurement.
    if (known?.key === key) return known.speakers
    const speakers = this.#measure(userId, transcript, turns)
    this.#measured.set(transcript.id, { key, speakers })
    // A failure is not remembered, so the next call tries again. The caller still gets the
    // rejection from the promise itself.
    speakers.catch(() => this.#measured.delete(transcript.id))
    return speakers
  }

  /** Names the unnamed speakers whose voice the user keeps, once it is this recording's turn. Never rejects. */
  recogniseLater(userId: string, transcriptId: string): void {
    // The error is caught within the chain. Otherwise one failed recording would keep all later
    // ones from being recognised.
    const recognition: Promise<void> = this.#lastRecognition
      .then(() => this.#recognise(userId, transcriptId))
      .catch((error: unknown) => console.warn('[Cloud] nobody was recognised by voice:', error))
      .then(() => {
        // If the same recording was queued again meanwhile, the entry belongs to the later run and
        // must stay, or isRecognising would say false too early.
        if (this.#recognitions.get(transcriptId) === recognition) this.#recognitions.delete(transcriptId)
      })
    // Set at once, before the work starts, so isRecognising is true as soon as recogniseLater
    // returns.
    this.#recognitions.set(transcriptId, recognition)
    this.#lastRecognition = recognition
  }

  isRecognising(transcriptId: string): boolean {
    return this.#recognitions.has(transcriptId)
  }

  /**
   * Aborting comes first: the waiting recognitions then return without work, and the wait is only
   * for the one that is running. It does not reject, as each link of the chain catches its error.
   */
  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#lastRecognition
  }

  async #recognise(userId: string, transcriptId: string): Promise<void> {
    const { store } = this.needs
    const transcript = getOwnTranscript(store, userId, transcriptId)
    const user = getUser(store, userId)
    // Without kept voices there is nothing to compare with, so the costly measurement is spared.
    if (!transcript || !user || listVoices(store, userId).length === 0 || this.#stopped.signal.aborted) return
    const speakers = await this.measure(userId, transcript)
    // That takes a while, in which the user may have named a speaker or forgotten a voice.
    const names = namesOfSpeakers(getOwnTranscript(store, userId, transcriptId)?.speakers ?? [])
    // Names that speakers of this recording have by now. A second speaker must not get one of
    // them.
    const named = new Set(speakers.map(({ label }) => speakerNameFor(names, label)))
    const unnamed = speakers.filter(({ label }) => !speakerNameFor(names, label))
    // The kept voices are read again, so one that was deleted during the measurement names nobody.
    for (const { speaker, sample } of matchVoices(unnamed, listVoices(store, userId), transcript.language)) {
      const isUser = sample.personKey === null
      const name = isUser ? nameOfUser(user) : sample.name
      // A name that the user has removed from this speaker is not given again, else each new
      // recognition would undo their correction.
      if (named.has(name) || wasNameTakenBack(store, transcriptId, { label: speaker.label, name })) continue
      // The three belong together: a name set by voice must also be recorded as such, or it could
      // not be told from one that the user typed.
      store.transaction(() => {
        renameSpeakers(store, userId, transcriptId, [{ id: speaker.speakerId, displayName: name }])
        addRecognised(store, transcriptId, { label: speaker.label, name, isUser })
        markMatched(store, userId, [sample.id])
      })
    }
  }

  async #measure(
    userId: string,
    transcript: TranscriptDetail,
    turns: Map<string, TimeSpan[]>,
  ): Promise<RecordedSpeaker[]> {
    const { store, storage, workDir, findModels, meter } = this.needs
    // Comes before any file is written, so a missing model leaves nothing to tidy up.
    const model = await meter.requireModel()
    const key = findMedia(store, userId, transcript.mediaId)?.file?.key
    if (!key) throw new Error('The cloud has no sound of this recording.')
    // The random name keeps measurements that run at the same time out of each other's files.
    const folder = join(workDir, `speakers-${randomUUID()}`)
    const wav = join(folder, 'sound.wav')
    try {
      await mkdir(folder, { recursive: true })
      // The recording may be a video: -vn drops the picture, and the speech arguments set the form
      // of sound that is written.
      const args = ['-i', storage.pathOf(key), '-vn', ...SPEECH_WAV_ARGS, wav]
      await runFfmpegAt(findModels().ffmpeg, args, { timeoutMs: 10 * MINUTE, signal: this.#stopped.signal })
      const wanted = [...turns].map(([id, spans]) => ({ id, ranges: rangesOf(spans) }))
      const measured = await new SherpaOnnxDiarizer().embedSpeakers(wav, model, wanted)
      // A speaker whose sound gave no vector is left out, since nothing could be compared.
      return measured.flatMap(({ id: label, vector }) =>
        vector ? [{ ...describeSpeaker(transcript, label, turns.get(label) ?? []), vector }] : [],
      )
    } finally {
      // Also runs after a failure or an abort. With `force`, a folder that was never made is no
      // error.
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    }
  }
}

/** Each person once, the surest first. */
function matchVoices(speakers: RecordedSpeaker[], samples: VoiceSample[], language: string | null) {
  // Counts people, not samples: three samples of one person count once. The user, whose key is
  // null, counts as one too.
  const people = new Set(samples.map(({ personKey }) => personKey))
  const rule = voiceMatchRule(ACCOUNT_VOICE_THRESHOLDS, language, people.size)
  const matches = speakers
    .flatMap((speaker) => {
      const scores = samples
        .map((sample) => ({ speaker, sample, score: cosineSimilarity(speaker.vector, sample.vector) }))
        .sort((a, b) => b.score - a.score)
      const [best] = scores
      // The best sample of a different person. Other samples of the best person are no rivals, or
      // several samples of one voice would block each other.
      const rival = scores.find(({ sample }) => sample.personKey !== best?.sample.personKey)
      // With samples of A at 0.82 and 0.80 and of B at 0.70, the lead is 0.82 − 0.70 = 0.12.
      // Without a second person it is the whole score.
      const lead = (best?.score ?? 0) - (rival?.score ?? 0)
      // Both are needed, a high score and a clear lead. At 0.82 against 0.79 the lead is 0.03,
      // below LEAD, so the speaker stays unnamed.
      return best && best.score >= rule.high && lead >= Math.max(LEAD, rule.margin) ? [best] : []
    })
    .sort((a, b) => b.score - a.score)
  // The list is sorted by score, so the first match of a person is their best. Another speaker who
  // matched the same person gets no name, not even that of their second choice.
  return matches.filter(
    ({ sample }, index) => matches.findIndex((other) => other.sample.personKey === sample.personKey) === index,
  )
}

/** By label, without lines that a person gave to somebody by name. */
function turnsOf({ segments }: TranscriptDetail): Map<string, TimeSpan[]> {
  const turns = new Map<string, TimeSpan[]>()
  for (const segment of segments) {
    if (typedSegmentSpeakerName(segment)) continue
    const label = effectiveSegmentSpeaker(segment)
    // From the transcript's unit to seconds, which all the limits here are in.
    const span = { start: segment.start / SECOND, end: segment.end / SECOND }
    if (!label || !speakerLabelText(label) || lengthOf(span) < SHORTEST_TURN) continue
    turns.set(label, [...(turns.get(label) ?? []), span])
  }
  // Turns of 1.5 and 2 seconds make 3.5, so that speaker is dropped. A turn of 0.8 seconds was not
  // even added.
  return new Map([...turns].filter(([, spans]) => totalLength(spans) >= LEAST_SPEECH))
}

/** The longest turns, in the order in which they were said. */
function rangesOf(turns: TimeSpan[]): [Seconds, Seconds][] {
  let left = MOST_SPEECH
  const chosen: TimeSpan[] = []
  // With turns of 20, 15 and 8 seconds, it takes all 20, then the first 10 of the 15, and then
  // nothing is left of the 30.
  for (const turn of turns.toSorted((a, b) => lengthOf(b) - lengthOf(a))) {
    // A remainder below the shortest turn is not worth filling.
    if (left < SHORTEST_TURN) break
    const end = Math.min(turn.end, turn.start + left)
    chosen.push({ start: turn.start, end })
    left -= end - turn.start
  }
  return sortedByStart(chosen).map(({ start, end }) => [start, end])
}

function describeSpeaker(
  { speakers, segments }: TranscriptDetail,
  label: string,
  turns: TimeSpan[],
): Omit<RecordedSpeaker, 'vector'> {
  // A label may have no row in the speakers list. The label then serves as the id, and there is no
  // name.
  const listed = speakers.find((speaker) => sameSpeakerLabel(speaker.label, label))
  const said = segments
    .filter((segment) => effectiveSegmentSpeaker(segment) === label && segment.text.trim() !== '')
    .sort((a, b) => b.text.length - a.text.length)
  // Needs at least one turn, as reduce without a start value throws on an empty list. turnsOf
  // makes sure of it by keeping only labels with enough speech.
  const longest = turns.reduce((best, turn) => (lengthOf(turn) > lengthOf(best) ? turn : best))
  const name = listed?.displayName
  // A placeholder name counts as no name, so that such speakers are still offered for naming and
  // recognition. The clip is cut to 10 seconds: a longest turn from 40 to 65 gives 40 to 50.
  return {
    speakerId: listed?.id ?? label,
    label,
    name: name && !isPlaceholderName(name, label) ? name : null,
    speechSec: totalLength(turns),
    clip: { start: longest.start, end: Math.min(longest.end, longest.start + 10) },
    snippets: said.slice(0, MOST_SNIPPETS).map(({ text }) => text.trim().slice(0, 200)),
  }
}
