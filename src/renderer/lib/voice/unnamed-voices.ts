/**
 * Speakers in the account's recordings whom nobody has named, grouped by how they sound. What is kept only on this
 * computer is neither sent nor listed: when that cannot be known, nothing is.
 */

import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { voicePath } from '@renderer/lib/cloud/path'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import type {
  UnnamedVoiceGroup,
  UnnamedVoiceLikely,
  UnnamedVoiceMember,
  UnnamedVoiceNamed,
  UnnamedVoiceNaming,
  UnnamedVoices,
  UnnamedVoiceTarget,
} from '@shared/cloud/voices'
import { isNonEmptyText, isRecord, numberOr, textOr, textsOf } from '@shared/json'
import type { IpcResult } from '@shared/results'
import { MINUTE } from '@shared/time/durations'

/** The service compares every voice with every other one. */
const UNNAMED_FIND_LIMIT_MS = 2 * MINUTE

export class KeptHereError extends Error {
  override name = 'KeptHereError'

  constructor(readonly reason: 'unreadable' | 'moving' | 'all-kept-here') {
    super(
      {
        unreadable: 'what is kept on this computer could not be read',
        moving: 'a move to this computer has not reached the server yet',
        'all-kept-here': 'every recording is kept on this computer',
      }[reason],
    )
  }
}

class NothingNamedError extends Error {
  override name = 'NothingNamedError'
}

interface KeptHere {
  /** Transcript and media ids. */
  ids: ReadonlySet<string>
  /** The service may not know yet that a recording has left it. */
  moving: boolean
}

export async function findUnnamedVoices(): Promise<UnnamedVoices> {
  if ((await readKeptHere()).moving) throw new KeptHereError('moving')
  const found = readUnnamedVoices(await readJsonWithLimit(voicePath`/unnamed-voices`, UNNAMED_FIND_LIMIT_MS))
  // A recording may have moved here while the service was looking.
  return withoutKeptHere(found, await readKeptHere())
}

export async function nameUnnamedVoices(
  members: readonly UnnamedVoiceMember[],
  target: UnnamedVoiceTarget,
): Promise<UnnamedVoiceNamed> {
  const kept = await readKeptHere()
  const sent = members.filter((member) => !isKeptHere(member, kept))
  if (sent.length === 0) throw new KeptHereError('all-kept-here')
  const naming: UnnamedVoiceNaming = {
    members: sent.map(({ transcriptId, speakerId }) => ({ transcriptId, speakerId })),
    target,
  }
  const reply = await sendJson<Record<string, unknown>>('POST', voicePath`/unnamed-voices/name`, naming)
  const [name, renamed] = [textOr(reply.name, ''), numberOr(reply.renamed, 0)]
  if (name === '' || renamed < 1) throw new NothingNamedError('no speaker was named')
  return {
    name,
    personKey: textOr(reply.personKey, null),
    renamed,
    skipped: numberOr(reply.skipped, 0),
    sample: reply.sample === 'queued' || reply.sample === 'needs_consent' ? reply.sample : 'none',
  }
}

async function readKeptHere(): Promise<KeptHere> {
  const [local, pending, listed] = await Promise.all([
    readOrRefuse(desktop.offline.queue.listAllForUser()),
    readOrRefuse(desktop.syncScope.listPending()),
    desktop.cache.getTranscripts().catch(refuse),
  ])
  const isHere = (scope: unknown) => scope === 'local' || scope === 'private'
  const moved = pending.rows.filter((flip) => flip.resourceType === 'transcript' && isHere(flip.toScope))
  const ids = [
    ...local.rows
      .filter((row) => row.cloud_sync_opted_out === 1)
      .flatMap((row) => [row.server_transcript_id, row.server_media_id]),
    ...moved.map((flip) => flip.resourceId),
    ...listed
      .map(recordOf)
      .filter((row) => isHere(row.syncScope))
      .flatMap((row) => [row.id, row.mediaId]),
  ]
  return { ids: new Set(ids.filter(isNonEmptyText)), moving: moved.length > 0 }
}

async function readOrRefuse<Data>(request: Promise<IpcResult<Data>>): Promise<Data> {
  const reply = await request.catch(refuse)
  return reply.ok ? reply : refuse(reply.code)
}

function refuse(cause: unknown): never {
  if (!isUnserved(cause)) console.warn('[People] recordings kept here not read:', cause)
  throw new KeptHereError('unreadable')
}

function isKeptHere({ transcriptId, mediaId }: UnnamedVoiceMember, { ids }: KeptHere): boolean {
  return ids.has(transcriptId) || ids.has(mediaId)
}

function withoutKeptHere(found: UnnamedVoices, kept: KeptHere): UnnamedVoices {
  const groups = found.groups
    .map((group) => ({ ...group, members: group.members.filter((member) => !isKeptHere(member, kept)) }))
    .filter(({ members }) => members.length > 0)
  return { ...found, groups }
}

function readUnnamedVoices(body: unknown): UnnamedVoices {
  const reply = recordOf(body)
  return {
    enabled: reply.enabled === true,
    recordings: numberOr(reply.recordings, 0),
    failedRecordings: numberOr(reply.failedRecordings, 0),
    speakers: numberOr(reply.speakers, 0),
    groups: listOf(reply.groups)
      .map(readGroup)
      .filter(({ id, members }) => id !== '' && members.length > 0),
  }
}

function readGroup(value: unknown): UnnamedVoiceGroup {
  const { id, likely, members } = recordOf(value)
  return {
    id: textOr(id, ''),
    likely: readLikely(recordOf(likely)),
    members: listOf(members)
      .map(readMember)
      .filter(({ transcriptId, speakerId }) => transcriptId !== '' && speakerId !== ''),
  }
}

function readLikely(likely: Record<string, unknown>): UnnamedVoiceLikely | null {
  if (likely.kind === 'you') return { kind: 'you' }
  const [personKey, name] = [textOr(likely.personKey, ''), textOr(likely.name, '')]
  return likely.kind === 'person' && personKey && name ? { kind: 'person', personKey, name } : null
}

function readMember(value: unknown): UnnamedVoiceMember {
  const member = recordOf(value)
  const clip = recordOf(member.clip)
  return {
    transcriptId: textOr(member.transcriptId, ''),
    mediaId: textOr(member.mediaId, ''),
    title: textOr(member.title, ''),
    recordedAt: textOr(member.recordedAt, ''),
    speakerId: textOr(member.speakerId, ''),
    label: textOr(member.label, ''),
    speechSec: numberOr(member.speechSec, 0),
    clip: { start: numberOr(clip.start, 0), end: numberOr(clip.end, 0) },
    snippets: textsOf(member.snippets).filter(Boolean),
  }
}

const recordOf = (value: unknown) => (isRecord(value) ? value : {})
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
