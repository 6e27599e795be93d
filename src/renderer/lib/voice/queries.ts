import type { LocalVoiceSettings } from '@bridge/namespaces/offline/voice'
import type { DeviceOnlyVoice } from '@bridge/namespaces/offline/voice-in-person'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useUserProfile } from '@renderer/lib/account/use-user-profile'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import type { PersonRef } from '@shared/cloud/people'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { firstNameFromProfile } from './profiles'
import { getVoiceProfiles } from './requests'

/** The beginning of the key of every voice state. */
const VOICE_PROFILES_QUERY_KEY = ['voice-profiles']
const DEVICE_ONLY_VOICES_QUERY_KEY = ['device-only-voices']
const LOCAL_VOICE_QUERY_KEY = ['local-voice-settings']

const NO_VOICES: DeviceOnlyVoice[] = []

function voiceProfilesQueryKey(userId: string | undefined): string[] {
  return [...VOICE_PROFILES_QUERY_KEY, userId ?? 'anon']
}

export function useVoiceProfiles() {
  const userId = useAuthStore((state) => state.user?.id)
  const queryKey = voiceProfilesQueryKey(userId)
  const query = useQuery({
    queryKey,
    queryFn: getVoiceProfiles,
    enabled: userId !== undefined,
    staleTime: MINUTE,
    retry: false,
    refetchOnWindowFocus: false,
  })
  const { data } = query
  const voiceEnabled = data?.enabled === true
  const hasVoices = Boolean(
    data && (data.self || [data.selfSamples, data.people, data.named, data.sharedWith].some((list) => list?.length)),
  )
  return {
    ...query,
    queryKey,
    voiceEnabled,
    /** What is stored can be deleted after voices were switched off, too. */
    voiceShown: voiceEnabled || hasVoices,
  }
}

/** The voices of the account and those kept here. Resolves when what is on screen has been read again. */
export async function refreshVoices(): Promise<void> {
  const queryKeys = [VOICE_PROFILES_QUERY_KEY, DEVICE_ONLY_VOICES_QUERY_KEY]
  await Promise.all(queryKeys.map((queryKey) => queryClient.invalidateQueries({ queryKey })))
}

/** What the user is called in front of others; null when no name is known. */
export function useOwnerFirstName(): string | null {
  const given = useVoiceProfiles().data?.ownerFirstName
  const metadata = useAuthStore((state) => state.user?.user_metadata)
  const profile = useUserProfile().data?.profile
  if (given !== undefined) return given
  return firstNameFromProfile(metadata?.full_name || metadata?.name, profile?.display_name)
}

/** The voices that are kept on this computer alone. */
export function useDeviceOnlyVoices(): DeviceOnlyVoice[] {
  const { data = NO_VOICES } = useQuery({
    queryKey: DEVICE_ONLY_VOICES_QUERY_KEY,
    queryFn: readDeviceOnlyVoices,
    staleTime: 30 * SECOND,
  })
  return data
}

export async function readDeviceOnlyVoices(): Promise<DeviceOnlyVoice[]> {
  const voices: unknown = await desktop.offline.voice.inPerson
    .deviceOnlyList()
    .catch(logFailure('[Voice] voices kept here not read:'))
  return Array.isArray(voices) ? voices : NO_VOICES
}

/** Never rejects. */
export async function assignDeviceOnlyVoices(ids: string[], person: PersonRef): Promise<void> {
  if (ids.length === 0) return
  const { key, name } = person
  await desktop.offline.voice.inPerson
    .deviceOnlyAssign(ids, { key, name })
    .catch(logFailure('[Voice] voices kept here have the old name:'))
  await queryClient.invalidateQueries({ queryKey: DEVICE_ONLY_VOICES_QUERY_KEY })
}

/** Resolves with whether the main process has removed the voice. */
export function useRemoveDeviceOnlyVoice() {
  return removeDeviceOnlyVoice
}

async function removeDeviceOnlyVoice(id: string): Promise<boolean> {
  const reply = await desktop.offline.voice.inPerson
    .deviceOnlyRemove(id)
    .catch(logFailure('[Voice] voice kept here not removed:'))
  await queryClient.invalidateQueries({ queryKey: DEVICE_ONLY_VOICES_QUERY_KEY })
  return reply?.ok === true
}

/** Whether this computer looks for known voices. */
export function useLocalVoiceSettings(): LocalVoiceSettings | undefined {
  return useQuery({
    queryKey: LOCAL_VOICE_QUERY_KEY,
    queryFn: () => desktop.offline.voice.status(),
    staleTime: 0,
    retry: false,
  }).data
}

/** Stores the person's choice. Resolves with whether that worked. */
export async function setLocalVoiceOptIn(isOn: boolean): Promise<boolean> {
  const settings = await desktop.offline.voice.setOptIn(isOn).catch(logFailure('[LocalVoice] choice not kept:'))
  if (settings) queryClient.setQueryData(LOCAL_VOICE_QUERY_KEY, settings)
  return settings !== null
}
