/** Names speakers by their voices where that is safe. A name that the person took back is not given again. */
import type { AutoNamedSpeaker } from '@bridge/namespaces/offline/voice'
import type { VoiceMatch } from '@main/database/local/voice-matches'
import { shownSpeakerNames } from '@main/offline/recordings/detail'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { validEntries } from '@shared/schemas'
import { sameSpeakerLabel, speakerNameKey } from '@shared/speakers/labels'
import { type SpeakerNames, sameSpeakerName, speakerNameFor, withSpeakerName } from '@shared/speakers/names'
import * as z from 'zod'

const log = createLogger('voice-local')

const MAX_AUTO_NAMED = 100

const notBlank = z.string().refine((text) => text.trim() !== '')
const autoNamed = z.object({ label: notBlank, name: notBlank, kind: z.enum(['self', 'live', 'voice']) })

export function readVoiceAutoNamed(stored: unknown): AutoNamedSpeaker[] {
  return Array.isArray(stored) ? validEntries(autoNamed, stored.slice(0, MAX_AUTO_NAMED)) : []
}

interface KnownNames {
  speakerNames: SpeakerNames
  liveShownNames: string[]
  /** Every name that was ever given by voice. */
  done: AutoNamedSpeaker[]
}

export function pickLocalAutoNames(matches: readonly VoiceMatch[], known: KnownNames): AutoNamedSpeaker[] {
  const taken = [...Object.values(known.speakerNames), ...known.done.map(({ name }) => name)]
  const picks: AutoNamedSpeaker[] = []
  for (const match of matches.toSorted((a, b) => b.score - a.score)) {
    const { label, name } = match
    const kind = kindOfNaming(match, known.liveShownNames)
    const isNamed = [...taken, ...picks.map((pick) => pick.name)].some((other) => sameSpeakerName(other, name))
    const hasName =
      speakerNameFor(known.speakerNames, label) || picks.some((pick) => sameSpeakerLabel(pick.label, label))
    if (kind && !isNamed && !hasName) picks.push({ label, name, kind })
  }
  return picks
}

/** Null when the match is too weak to name anybody by itself. */
function kindOfNaming({ confidence, kind, clear, name }: VoiceMatch, shown: string[]): AutoNamedSpeaker['kind'] | null {
  if (confidence !== 'high') return null
  if (kind === 'self') return 'self'
  if (kind === 'invitee' && clear) return 'voice'
  return shown.some((other) => sameSpeakerName(other, name)) ? 'live' : null
}

interface NamedFile {
  speakerNames: SpeakerNames
  done: AutoNamedSpeaker[]
  /** How many names were written. */
  added: number
}

/** Writes the names that the matches allow. Where the file can't be written, `file` tells the names. */
export async function applyLocalVoiceAutoNames(
  { path, stagingId, isEnriching }: { path: string; stagingId: StagingId; isEnriching(): boolean },
  file: StagingTranscript,
  matches: readonly VoiceMatch[],
): Promise<NamedFile> {
  let named: NamedFile = { ...readNames(file, isEnriching()), added: 0 }
  try {
    await changeStagingFile(path, stagingId, (stored) => {
      const names = readNames(stored, isEnriching())
      // The speakers are about to get other labels.
      const isPending = stored.speakersPending === true && isEnriching()
      const picks = isPending ? [] : pickLocalAutoNames(matches, names)
      const done = [...names.done, ...picks]
      const speakerNames = picks.reduce((all, { label, name }) => withSpeakerName(all, label, name), names.speakerNames)
      named = { speakerNames, done, added: picks.length }
      const settled = stored.speakersPending && { speakersPending: false }
      return picks.length > 0 ? { ...stored, ...settled, speakerNames, voiceAutoNamed: done } : null
    })
    if (named.added > 0) log.info(`named ${named.added} speaker(s) by voice`)
  } catch (error) {
    log.warn(`could not name a speaker by voice: ${errorMessage(error)}`)
    named = { ...readNames(file, isEnriching()), added: 0 }
  }
  return named
}

/** Counts as a name that was given and taken back. */
export async function refuseVoiceName(
  path: string,
  stagingId: StagingId,
  refused: Omit<AutoNamedSpeaker, 'kind'>,
): Promise<void> {
  await changeStagingFile(path, stagingId, (file) => ({
    ...file,
    voiceAutoNamed: [...readVoiceAutoNamed(file.voiceAutoNamed), { ...refused, kind: 'voice' }],
  }))
}

function readNames(file: StagingTranscript, isEnriching: boolean): KnownNames {
  return {
    speakerNames: shownSpeakerNames(file, isEnriching),
    liveShownNames: (file.liveShownNames ?? []).filter(isNonEmptyText),
    done: readVoiceAutoNamed(file.voiceAutoNamed),
  }
}

/** Whether this very name was given to this speaker before. */
export function wasNamedByVoice(done: readonly AutoNamedSpeaker[], { label, name }: VoiceMatch): boolean {
  return done.some(
    (entry) => speakerNameKey(entry.label) === speakerNameKey(label) && sameSpeakerName(entry.name, name),
  )
}

/** The speakers that still carry the name. */
export function stillNamed(done: readonly AutoNamedSpeaker[], names: SpeakerNames): AutoNamedSpeaker[] {
  return done.filter(({ label, name }) => sameSpeakerName(speakerNameFor(names, label) ?? '', name))
}
