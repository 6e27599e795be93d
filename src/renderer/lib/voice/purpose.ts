/** Why the user wants voices known. It decides what somebody met in person is told. */

import { useAuthStore } from '@renderer/lib/account/auth-store'
import { getProfile } from '@renderer/lib/account/requests'
import { fetchWithAuth } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { localStore } from '@renderer/lib/local-store'
import { queryClient } from '@renderer/lib/query-client'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { ProfileChanges, VoicePurpose } from '@shared/cloud/account'
import { errorMessage } from '@shared/errors'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'

/**
 * The user's id is appended to it, so that accounts do not share a cached answer.
 */
const VOICE_PURPOSE_QUERY_KEY = ['voice-purpose']

interface VoicePurposeState {
  purpose: VoicePurpose
  /** The user has answered, here or elsewhere. */
  chosen: boolean
}

interface StoredPurpose {
  purpose: VoicePurpose
  /** The account does not have it yet, so it counts for more than the account's answer. */
  unsent: boolean
}

/**
 * An unsent choice comes first, then a choice made during the request, then the account's answer,
 * then the stored copy. With none of these the result is 'notes' with `chosen` false.
 */
export async function getVoicePurpose(): Promise<VoicePurposeState> {
  const userId = getCurrentUserId()
  const stored = readStored(userId)
  if (stored?.unsent) {
    // Not awaited, so the answer does not depend on the network. Each read thus tries again to
    // send what is still unsent.
    void sendUnsent(userId)
    return { purpose: stored.purpose, chosen: true }
  }
  // A failed request counts as no profile, which leaves the stored copy to decide.
  const profile = await getProfile().then(
    (reply) => reply.profile,
    () => null,
  )
  // Storage is read a second time because it may have changed during the await. Comparing the
  // purposes also catches a choice that has been sent in the meantime and is no longer marked
  // unsent.
  const present = readStored(userId)
  // Chosen while the account was being read.
  if (present && (present.unsent || present.purpose !== stored?.purpose)) {
    return { purpose: present.purpose, chosen: true }
  }
  if (profile?.voicePurposeChosen && isPurpose(profile.voicePurpose)) {
    // Nothing is unsent here, so an answer given on another device may replace the stored one.
    store(userId, { purpose: profile.voicePurpose, unsent: false })
    return { purpose: profile.voicePurpose, chosen: true }
  }
  return stored ? { purpose: stored.purpose, chosen: true } : { purpose: 'notes', chosen: false }
}

/** Rejects only when this computer cannot store it. The account gets it later, if it must be. */
export async function setVoicePurpose(purpose: VoicePurpose): Promise<VoicePurposeState> {
  const userId = getCurrentUserId()
  // Must come before sending, because `sendUnsent` takes the purpose from storage.
  if (!store(userId, { purpose, unsent: true })) throw new Error('The voice purpose could not be stored')
  await sendUnsent(userId)
  return { purpose, chosen: true }
}

export function useVoicePurpose() {
  const userId = useAuthStore((state) => state.user?.id)
  const queryKey = [...VOICE_PURPOSE_QUERY_KEY, userId]
  const { data, isLoading } = useQuery({
    queryKey,
    queryFn: getVoicePurpose,
    enabled: userId !== undefined,
    staleTime: 5 * MINUTE,
  })
  async function choose(purpose: VoicePurpose): Promise<VoicePurposeState> {
    // A read still under way could otherwise put the older answer over the one set next.
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<VoicePurposeState>(queryKey, { purpose, chosen: true })
    return setVoicePurpose(purpose)
  }
  return { state: data, loading: isLoading, choose }
}

/** One request after the other, so that the last choice stands. */
let sending: Promise<void> = Promise.resolve()

function sendUnsent(userId: string | null): Promise<void> {
  sending = sending.then(async () => {
    // Read when its turn comes, not when it was queued. After two quick choices the first turn may
    // already send the second one, and the next turn then finds nothing unsent.
    const stored = readStored(userId)
    if (!stored?.unsent) return
    try {
      const changes: ProfileChanges = { voice_purpose: stored.purpose }
      await fetchWithAuth(apiPath`/profiles/me`, { method: 'PATCH', userId, body: JSON.stringify(changes) })
      // If 'captions' was chosen while 'notes' was being sent, the mark stays and the turn queued
      // for 'captions' sends it.
      if (readStored(userId)?.purpose === stored.purpose) store(userId, { ...stored, unsent: false })
    } catch (error) {
      // The error ends here so that later turns still run. The choice stays unsent until the next
      // attempt.
      console.warn('[voice-purpose] not saved on the account:', errorMessage(error))
    }
  })
  return sending
}

const storageKey = (userId: string | null) => `voice-purpose:${userId}`

function readStored(userId: string | null): StoredPurpose | null {
  const stored = localStore.readJson(storageKey(userId))
  // An entry with an unknown purpose counts as none.
  return isRecord(stored) && isPurpose(stored.purpose)
    ? { purpose: stored.purpose, unsent: stored.unsent === true }
    : null
}

function store(userId: string | null, purpose: StoredPurpose): boolean {
  return localStore.writeJson(storageKey(userId), purpose)
}

function isPurpose(value: unknown): value is VoicePurpose {
  return value === 'notes' || value === 'captions'
}
