/** Acts when somebody says "forget my voice" in a conversation. */
import { setTimeout as sleep } from 'node:timers/promises'
import { offlineVoiceInPerson, type VoiceNotice } from '@bridge/namespaces/offline/voice-in-person'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { listInPersonVoices, markInPersonVoicesSeen } from '@main/database/local/in-person-voices'
import { combineStops, type Stop } from '@main/lifecycle'
import { getCurrentUserId } from '@main/session'
import { broadcast } from '@main/window/push'
import type { Listenable } from '@shared/events'
import type { UserId } from '@shared/ids'
import { detectForgetPhrase } from '@shared/speakers/spoken-consent'
import { SECOND, type Seconds } from '@shared/time/durations'
import { type EmbedClip, findDeviceVoice, isDeviceVoiceId, removeDeviceOnly } from './device-voices'
import { forgetHere, inPersonStatus, type SpokenRequest, sendForget, sendSeen } from './in-person'
import { resyncVoiceprints, voiceEvents } from './voiceprint-sync'

export interface CommittedLine {
  sessionId: string
  start: Seconds
  end: Seconds
  text: string
  language: string | null
}

/** The live speakers of a conversation. */
export interface Conversation
  extends Listenable<{
    'committed-text': [line: CommittedLine]
    'in-person-seen': [ids: string[]]
  }> {
  storedVoiceAt(sessionId: string, start: Seconds, end: Seconds): { id: string | null; decided: boolean } | null
  forgetStored(id: string): void
  refreshKnownVoices(): Promise<void>
  embedClip: EmbedClip
  readonly heard: { clipPcm(sessionId: string, start: Seconds, end: Seconds): Uint8Array | null }
}

const NOT_SURE = { kind: 'not-sure' } as const
/** The account could not be asked. */
const FAILED = { kind: 'failed' } as const
/** Whose words they were is decided a moment after they were written down. */
const DECISION_WAIT_MS = 6 * SECOND
const DECISION_POLL_MS = 250

export function followConversations(conversation: Conversation): Stop {
  return combineStops(
    conversation.on('committed-text', (line) =>
      runInBackground('[Voices] a request to forget a voice', async () => {
        const outcome = await hearForget(conversation, line)
        if (outcome) broadcast(offlineVoiceInPerson.onNotice, outcome)
      }),
    ),
    conversation.on('in-person-seen', (ids) => {
      const userId = getCurrentUserId()
      if (userId) markInPersonVoicesSeen(getDatabase(), userId, ids)
      runInBackground('[Voices] the report of recognised voices', () => sendSeen(ids))
    }),
    voiceEvents.on('forgotten', (id) => conversation.forgetStored(id)),
    voiceEvents.on('synced', () =>
      runInBackground('[Voices] the voices of this conversation', () => conversation.refreshKnownVoices()),
    ),
  )
}

/** Null when the line asks for nothing. Only the voice that spoke it is ever forgotten, whatever name was said. */
export async function hearForget(conversation: Conversation, line: CommittedLine): Promise<VoiceNotice | null> {
  const request = detectForgetPhrase(line.text, line.language)
  const userId = getCurrentUserId()
  if (!request || !userId) return null
  const { sessionId, start, end } = line
  // Taken at once: the conversation keeps its sound for half a minute only.
  const pcm = conversation.heard.clipPcm(sessionId, start, end)
  const speaker =
    (await waitForSpeaker(conversation, line)) ??
    (pcm &&
      (await findDeviceVoice(getDatabase(), userId, { ...request, pcm }, conversation.embedClip.bind(conversation))))
  if (speaker && isDeviceVoiceId(speaker)) return forgetDeviceVoice(userId, speaker)
  return forgetAccountVoice(userId, speaker, pcm && { ...request, pcm, language: line.language })
}

/** Nothing is sent unless the account knows the speaker, or at least somebody whom the user has met. */
async function forgetAccountVoice(userId: UserId, speaker: string | null, request: SpokenRequest | null) {
  if (!request) return NOT_SURE
  if (!speaker) {
    const { checked, count } = await inPersonStatus()
    if (count === 0) return checked ? NOT_SURE : FAILED
  }
  const answer = await sendForget(userId, request)
  if (answer.result === 'skipped') return FAILED
  if (answer.result !== 'forgotten') return NOT_SURE
  forgetHere(getDatabase(), userId, answer.id)
  await resyncVoiceprints()
  return { kind: 'forgotten', name: answer.name } as const
}

async function waitForSpeaker(conversation: Conversation, { sessionId, start, end }: CommittedLine) {
  const deadline = performance.now() + DECISION_WAIT_MS
  for (;;) {
    const voice = conversation.storedVoiceAt(sessionId, start, end)
    if (!voice || voice.decided) return voice?.id ?? null
    if (performance.now() > deadline) return null
    await sleep(DECISION_POLL_MS)
  }
}

function forgetDeviceVoice(userId: UserId, id: string): VoiceNotice {
  const db = getDatabase()
  const name = listInPersonVoices(db, userId).find((voice) => voice.id === id)?.name
  return name !== undefined && removeDeviceOnly(db, userId, id) ? { kind: 'forgotten', name } : NOT_SURE
}
