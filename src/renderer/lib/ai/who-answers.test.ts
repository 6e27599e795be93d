/*
 * Runs whoAnswers through a table of consent states, local models and requests, and checks both
 * the answer and how many times the person was asked. Each row sets up a user, a stored consent
 * and the offline model list, then passes its remaining fields on as the request. A stub stands in
 * for the consent dialog and gives the row's reply.
 */
import { offlineModels } from '@bridge/namespaces/offline/models'
import { setAIConsent } from '@renderer/lib/consent'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, test, vi } from 'vitest'
import { whoAnswers } from './who-answers'

/**
 * This is the value that whoAnswers falls back to when no local model was picked, so rows with and
 * without a local pick share it.
 */
const HERE = { by: 'here', model: 'local-qwen3-auto' }
const CLOUD = { by: 'cloud' }
const NO_MODEL = { by: 'nobody', why: 'no-model' }
const NO_CONSENT = { by: 'nobody', why: 'no-consent' }

// biome-ignore format: a table
test.each([
  { case: 'declined, with a model here', consent: 'denied', ready: true, answer: HERE, asks: 0 },
  { case: 'declined, and the default is the cloud', consent: 'denied', ready: true, model: 'cloud-default', answer: HERE, asks: 0 },
  { case: 'declined, and picks a model of the cloud', consent: 'denied', ready: true, model: 'qv-fast', says: true, answer: CLOUD, asks: 1 },
  { case: 'declined, and asks for the cloud', consent: 'denied', ready: true, isCloudWanted: true, says: true, answer: CLOUD, asks: 1 },
  { case: 'declined, asks for the cloud, and declines again', consent: 'denied', ready: true, isCloudWanted: true, answer: NO_CONSENT, asks: 1 },
  { case: 'declined, without a model', consent: 'denied', ready: false, answer: NO_CONSENT, asks: 1 },
  { case: 'not decided, and says no', consent: null, ready: true, answer: HERE, asks: 1 },
  { case: 'not decided, and says yes', consent: null, ready: true, says: true, answer: CLOUD, asks: 1 },
  { case: 'allowed, and picks this computer', consent: 'granted', ready: true, model: 'local-qwen3-auto', answer: HERE, asks: 0 },
  { case: 'allowed, but the model picked is not there', consent: 'granted', ready: false, model: 'local-qwen3-auto', says: true, answer: CLOUD, asks: 1 },
  { case: 'not decided, and the model picked is not there', consent: null, ready: false, model: 'local-qwen3-auto', answer: NO_MODEL, asks: 0 },
  { case: 'allowed, but the recording is private', consent: 'granted', ready: true, isPrivate: true, answer: HERE, asks: 0 },
  { case: 'a private recording, without a model', consent: 'granted', ready: false, isPrivate: true, answer: NO_MODEL, asks: 0 },
] as const)('$case', async ({ consent, ready, answer, asks, ...request }) => {
  await pushCurrentUserToMain('mara')
  // A null consent is not stored, which leaves the person undecided.
  if (consent) await setAIConsent(consent)
  fakeDesktop.handle(offlineModels.listStates, () =>
    ready ? [{ model_id: 'qwen3-4b', state: 'ready' } as never] : [],
  )
  // The default makes a row without `says` decline. Taking `says` out here keeps it from reaching
  // whoAnswers as part of the request.
  const { says = false, ...facts } = { says: false, ...request }
  const askConsent = vi.fn(async () => says)
  expect(await whoAnswers({ ...facts, reason: 'To answer.', askConsent })).toEqual(answer)
  // The count catches a needless question behind a right answer: with a model ready, a declined
  // person gets HERE after no question, an undecided one who says no gets HERE after one.
  expect(askConsent).toHaveBeenCalledTimes(asks)
})
