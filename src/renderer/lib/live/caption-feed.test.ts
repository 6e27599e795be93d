import { liveCaptions } from '@bridge/namespaces/live-captions'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type CaptionSourceState, feedLiveCaptions, setCaptionFormat, setCaptionSpeakerNames } from './caption-feed'
import { type CaptureState, createCaptureState } from './capture-state'

function captionsOf(buildText: (state: CaptionSourceState) => string) {
  setCaptionFormat({
    isLiveCaptionStatus: (status) => status === 'recording',
    buildCaptionFrame: (state) => ({ lines: [{ text: buildText(state), tail: '' }], paused: false }),
    captionFrameKey: (frame) => JSON.stringify(frame),
  })
  const feed = (changes: Partial<CaptureState>) =>
    feedLiveCaptions('cloud', { ...createCaptureState(), status: 'recording', ...changes })
  onTestFinished(() => {
    feed({ status: 'complete' })
    setCaptionSpeakerNames({})
    setCaptionFormat(null)
  })
  return feed
}

test('a frame is published when it changes, also by a typed name, and taken back once at the end', () => {
  const feed = captionsOf(({ transcript, liveSpeakerNames }) => `${liveSpeakerNames?.A}: ${transcript}`)
  const liveSpeakerNames = { A: 'Jo' }

  feed({ status: 'connecting' })
  feed({ transcript: 'one', liveSpeakerNames })
  feed({ transcript: 'one', liveSpeakerNames, audioLevel: 0.5 })
  feed({ transcript: 'one two', liveSpeakerNames })
  setCaptionSpeakerNames({ A: 'Mara' })
  feed({ status: 'processing' })
  feed({ status: 'complete' })

  const frames = fakeDesktop.callsOf(liveCaptions.publish).map(([, frame]) => (frame ? frame.lines[0]?.text : null))
  expect(frames).toEqual(['Jo: one', 'Jo: one two', 'Mara: one two', null])
})

test('a failure never reaches the recording, and is logged once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const feed = captionsOf(() => {
    throw new Error('boom')
  })
  feed({ transcript: 'one' })
  feed({ transcript: 'one two' })
  expect(warn).toHaveBeenCalledOnce()
})
