/*
 * Checks how microphones are listed, chosen per user, opened and named, and when the input for
 * calls is offered. The devices are plain objects, handed in directly or through a mocked
 * `enumerateDevices`, so no hardware is needed. The stored choice and the current user outlive a
 * test, so the tests that change them clean up in `onTestFinished`. The tables hold one case per
 * row, with the expected result last.
 */
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  findChosenMicrophone,
  loadMeetingMicPref,
  MEETING_MIC_CHANGED_EVENT,
  resolveMeetingMic,
  saveMeetingMicPref,
} from './choice'
import { findCommunicationsMicOffer } from './communications-offer'
import { listAudioInputs } from './inputs'
import { cleanDeviceLabel, distinctDeviceNames } from './labels'
import { getUserMediaWithDeviceFallback } from './open-microphone'

const USB = { deviceId: 'usb', label: 'Shure MV6' }
/**
 * Without a label it can be matched by its id alone.
 */
const WEBCAM = { deviceId: 'webcam', label: '' }

/**
 * The group defaults to the id, so two inputs share a group only where a case says so.
 */
const input = (deviceId: string, label: string, groupId = deviceId) =>
  ({ kind: 'audioinput', deviceId, label, groupId }) as MediaDeviceInfo

test('only real microphones are listed, and none when listing fails', async () => {
  // The alias is dropped for its id and the output for its kind, which leaves `usb` alone.
  const devices = [input('default', 'Default'), input('usb', 'Shure MV6'), { ...input('out', ''), kind: 'audiooutput' }]
  expect(await listAudioInputs({ enumerateDevices: async () => devices as MediaDeviceInfo[] })).toEqual([USB])
  expect(await listAudioInputs({ enumerateDevices: () => Promise.reject(new Error('no devices')) })).toEqual([])
})

test('each user has a choice of their own, and every change is announced', async () => {
  const onChange = vi.fn()
  window.addEventListener(MEETING_MIC_CHANGED_EVENT, onChange)
  onTestFinished(async () => {
    window.removeEventListener(MEETING_MIC_CHANGED_EVENT, onChange)
    await pushCurrentUserToMain(null)
  })

  // The storage key is built anew on each call, so a change of user is enough to change which
  // choice is loaded.
  await pushCurrentUserToMain('ada')
  saveMeetingMicPref(USB)
  await pushCurrentUserToMain('ben')
  expect(loadMeetingMicPref()).toBeNull()
  await pushCurrentUserToMain('ada')
  expect(loadMeetingMicPref()).toEqual(USB)

  // An alias counts as no choice: saving it removes Ada's entry but still fires the event.
  // Together with the save of `USB` that makes two calls.
  saveMeetingMicPref({ deviceId: 'default', label: 'Default' })
  expect(loadMeetingMicPref()).toBeNull()
  expect(onChange).toHaveBeenCalledTimes(2)
})

test.each([
  ['no choice', null, [USB], { missing: false }],
  ['a connected device', WEBCAM, [USB, WEBCAM], { deviceId: 'webcam', missing: false }],
  ['a new id under the same label', { ...USB, deviceId: 'old' }, [WEBCAM, USB], { deviceId: 'usb', missing: false }],
  ['an empty label matches nothing', { deviceId: 'old', label: '' }, [WEBCAM], { missing: true }],
  ['an unplugged device', USB, [WEBCAM], { missing: true }],
  ['no list to check against', USB, [], { deviceId: 'usb', missing: false }],
])('resolving %s', (_name, choice, connected, resolved) => {
  expect(resolveMeetingMic(choice, connected)).toEqual(resolved)
})

test('a recording asks for the chosen microphone also while it is not connected', async () => {
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices')
  saveMeetingMicPref(USB)
  onTestFinished(() => {
    listing.mockRestore()
    saveMeetingMicPref(null)
  })
  // The saved id `usb` is not in this list, but its label is, so the device is found under its new
  // id.
  listing.mockResolvedValue([input('new id', USB.label)])
  expect(await findChosenMicrophone()).toBe('new id')
  // Neither id nor label matches now. `resolveMeetingMic` then returns no id, and the saved `usb`
  // is asked for instead of the default input.
  listing.mockResolvedValue([input('webcam', 'Webcam')])
  expect(await findChosenMicrophone()).toBe('usb')
})

// `asked` holds the requested ids in order, with null for a request that names no device.
// `outcome` is `fellBack` when a stream was opened, else the name of the error. A refusal is not
// retried on the default input, and neither is a failure of the default input itself.
test.each([
  { deviceId: 'usb', error: null, asked: ['usb'], outcome: false },
  { deviceId: 'communications', error: null, asked: [null], outcome: false },
  { deviceId: 'usb', error: 'OverconstrainedError', asked: ['usb', null], outcome: true },
  { deviceId: 'usb', error: 'NotAllowedError', asked: ['usb'], outcome: 'NotAllowedError' },
  { deviceId: undefined, error: 'NotFoundError', asked: [null], outcome: 'NotFoundError' },
])('opening $deviceId with $error', async ({ deviceId, error, asked, outcome }) => {
  const getUserMedia = vi.fn(async (_constraints: MediaStreamConstraints) => new MediaStream())
  // Only the first request fails, so a retry without the id gets a stream.
  if (error) getUserMedia.mockRejectedValueOnce(new DOMException('', error))

  const result = await getUserMediaWithDeviceFallback(getUserMedia, { channelCount: 1 }, deviceId).then(
    ({ fellBack }) => fellBack,
    ({ name }) => name,
  )
  expect(result).toBe(outcome)
  // Spreading null adds no key, so `['usb', null]` stands for the exact device first and then the
  // bare constraints.
  expect(getUserMedia.mock.calls).toEqual(
    asked.map((exact) => [{ audio: { channelCount: 1, ...(exact && { deviceId: { exact } }) } }]),
  )
})

// The alias prefix goes first, then the USB id, then a known wrapper word with its brackets.
// "Headset Microphone" is not such a word, and `USB) (left` is not balanced, so both labels stay
// whole. A label that is nothing but an id would end up empty, and is kept instead.
test.each([
  ['Microphone (Shure MV6) (14ed:1026)', 'Shure MV6'],
  ['Default - Speakers (Realtek(R) Audio)', 'Realtek(R) Audio'],
  ['Микрофон (Jabra Evolve2 65)', 'Jabra Evolve2 65'],
  ['Headset Microphone (Jabra Link 380)', 'Headset Microphone (Jabra Link 380)'],
  ['Microphone (USB) (left)', 'Microphone (USB) (left)'],
  ['(14ed:1026)', '(14ed:1026)'],
  ['', ''],
])('the name of "%s"', (label, name) => {
  expect(cleanDeviceLabel(label)).toBe(name)
})

// Both twins clean to "USB Audio", which could not be told apart in a picker. "Yeti" is unique and
// stays short.
test('two devices of one name keep their full labels', () => {
  const twins = ['USB Audio (0b05:1a27)', 'USB Audio (14ed:1026)']
  expect(distinctDeviceNames([...twins, 'Microphone (Yeti)'])).toEqual([...twins, 'Yeti'])
})

const FOR_CALLS = input('communications', 'Communications - Headset', 'headset')
const ON_DEFAULT = { usingSystemDefault: true, liveMicLabel: 'Default - Webcam' }

// In the first row `a` comes earlier and shares the group, yet `b` wins: an equal label goes
// before the group, and the alias itself is the last resort.
test.each([
  ['the input of that label', [FOR_CALLS, input('a', '', 'headset'), input('b', 'Headset')], ON_DEFAULT, 'b'],
  ['an input of that group', [FOR_CALLS, input('a', '', 'headset')], ON_DEFAULT, 'a'],
  ['the alias itself', [FOR_CALLS, input('default', 'Default - Webcam')], ON_DEFAULT, 'communications'],
  ['nothing for the same device', [FOR_CALLS, input('default', 'Default', 'headset')], ON_DEFAULT, null],
  ['nothing for the same name', [FOR_CALLS, input('default', 'Default - Headset')], ON_DEFAULT, null],
  ['nothing when it records already', [FOR_CALLS], { ...ON_DEFAULT, liveMicLabel: 'Default - Headset' }, null],
  ['nothing after a choice', [FOR_CALLS], { ...ON_DEFAULT, usingSystemDefault: false }, null],
  ['nothing without the alias', [input('b', 'Headset')], ON_DEFAULT, null],
])('the offer of the input for calls is %s', (_name, devices, meeting, deviceId) => {
  // For a null id the `&&` yields null, which is the expected result where no offer is due.
  expect(findCommunicationsMicOffer(devices, meeting)).toEqual(deviceId && { deviceId, label: 'Headset' })
})
