/** A running meeting for the AI helpers of a page test, with a language model on this computer and a cloud. */
import { auth } from '@bridge/namespaces/auth'
import { meeting } from '@bridge/namespaces/meeting'
import { type LocalLlmRunResult, offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { AI_CONSENT_VERSION } from '@shared/cloud/account'
import { toMilliseconds } from '@shared/time/durations'
import { onTestFinished } from 'vitest'
import { fakeCloud, storeSession } from './fake-cloud'
import { fakeDesktop } from './fake-desktop'
import { fakeLocalMode, LITE, LLM } from './fake-local-mode'

export async function fakeMeetingAi({ isKeptHere = false, hasConsent = true, modelId = '' } = {}) {
  fakeLocalMode({ ready: [LLM.small, LLM.large, LITE] })
  const cloud = fakeCloud()
  await storeSession()
  fakeDesktop.handle(auth.setCurrentUser, () => {})
  await pushCurrentUserToMain('mara')
  fakeDesktop.settings = {
    ai_data_sharing_consent: hasConsent ? 'granted' : 'denied',
    ai_data_sharing_consent_version: `${AI_CONSENT_VERSION}`,
    ai_data_sharing_consent_user: 'mara',
  }
  fakeDesktop.handle(meeting.cloudAiDecision, () => ({
    allowed: !isKeptHere,
    scope: isKeptHere ? ('kept-on-this-computer' as const) : ('cloud' as const),
    keptOnThisComputer: isKeptHere,
    settingOn: false,
  }))
  const meetingSessionId = crypto.randomUUID()
  const store = useMeetingStore.getState()
  store.startMeeting({ meetingSessionId, title: 'Bridge', detectionMethod: 'manual', isOfflineMode: isKeptHere })
  store.setSelectedModelId(modelId)
  onTestFinished(async () => {
    store.reset()
    await pushCurrentUserToMain(null)
    useDesktopSettingsStore.setState({ values: {} })
  })

  return {
    cloud,
    meetingSessionId,
    jobs: () => fakeDesktop.callsOf(offlineTranscribe.llmRun).map(([job]) => job),
    /** What is no text is answered as JSON. */
    modelAnswers(answer: unknown) {
      const text = typeof answer === 'string' ? answer : JSON.stringify(answer)
      fakeDesktop.handle(offlineTranscribe.llmRun, (): LocalLlmRunResult => ({ ok: true, text, elapsedMs: 1 }))
    },
    modelFails(error: string, timedOut = false) {
      fakeDesktop.handle(offlineTranscribe.llmRun, (): LocalLlmRunResult => ({ ok: false, error, timedOut }))
    },
    say(speaker: string, ...texts: string[]) {
      const time = toMilliseconds(0)
      for (const text of texts) store.appendTranscriptTurn({ speaker, text, startMs: time, endMs: time, isFinal: true })
    },
  }
}
