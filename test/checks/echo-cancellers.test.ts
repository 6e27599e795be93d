/*
 * Runs each echo canceller over a simulated microphone signal, in which an echo is joined by a
 * near voice after 22 s. It measures how much echo goes while only the far side talks, whether the
 * voice alone keeps its level, and what is left beside the voice when both talk.
 */
import { AEC_SAMPLE_RATE as RATE } from '@renderer/lib/audio/echo/protocol'
import { createCanceller, decibels, echoOf, readSpeech, runCanceller } from '@test/fixtures/echo-room'
import { speech } from '@test/fixtures/engines'
import { expect, test } from 'vitest'

const SETTLED = 10
const BOTH_TALK = 22
const END = 30

const far = readSpeech(speech.meeting.path, END)
const echo = echoOf(far)
const voice = readSpeech(speech.people.path, END - BOTH_TALK)
/**
 * Before 22 s the index is negative and finds nothing, so zero is added.
 */
const microphone = echo.map((sample, at) => sample + (voice[at - BOTH_TALK * RATE] ?? 0))

test.each([
  { algorithm: 'nlms-dtd', whileBothTalkDb: 3 },
  { algorithm: 'speex-mdf', whileBothTalkDb: 0 },
  // It turns the near voice down while both talk, by design.
  { algorithm: 'webrtc-aec3', whileBothTalkDb: -6 },
] as const)('$algorithm removes the echo and keeps the voice', { timeout: 120_000 }, async (each) => {
  const cleaned = runCanceller(await createCanceller(each.algorithm), microphone, far)
  // The first ten seconds are left out, as the canceller is still adapting.
  expect(decibels(echo, cleaned, SETTLED, BOTH_TALK)).toBeGreaterThan(20)

  const voiceAlone = runCanceller(await createCanceller(each.algorithm), voice, new Float32Array(voice.length))
  expect(Math.abs(decibels(voice, voiceAlone, 0, END - BOTH_TALK))).toBeLessThan(1)

  // Cancellers filter the voice, so it is compared with what they make of it alone.
  const unwanted = cleaned.map((sample, at) => sample - (voiceAlone[at - BOTH_TALK * RATE] ?? 0))
  expect(decibels(echo, unwanted, BOTH_TALK, END)).toBeGreaterThan(each.whileBothTalkDb)
})
