import { liveCaptions } from '@bridge/namespaces/live-captions'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { feedLiveCaptions, setCaptionSpeakerNames } from './caption-feed'
import { type CaptureState, createCaptureState } from './capture-state'

function feed(changes: Partial<CaptureState>): void {
  feedLiveCaptions('cloud', { ...createCaptureState(), status: 'recording', ...changes })
}

test('a frame is published when it changes, also by a typed name, and taken back once at the end', () => {
  onTestFinished(() => setCaptionSpeakerNames({}))
  const segments = [{ text: 'one', start: 0, end: 1, turnOrder: 0, isFormatted: true, speaker: 'A' }]
  const liveSpeakerNames = { A: 'Jo' }

  feed({ status: 'connecting' })
  feed({ segments, liveSpeakerNames })
  feed({ segments, liveSpeakerNames, audioLevel: 0.5 })
  feed({ segments, liveSpeakerNames, partialTranscript: 'two' })
  setCaptionSpeakerNames({ A: 'Mara' })
  feed({ status: 'processing' })
  feed({ status: 'complete' })

  const frames = fakeDesktop.callsOf(liveCaptions.publish).map(([, frame]) => {
    return frame === null
      ? null
      : frame.lines.map(({ text, tail, speaker }) => (speaker ? `${speaker.name}: ${text}` : tail))
  })
  expect(frames).toEqual([['Jo: one'], ['Jo: one', 'two'], ['Mara: one', 'two'], null])
})

test('a commit is published together with the words that are still being heard, or alone when there are none', async () => {
  const segment = { text: 'the bridge', start: 0, end: 1, turnOrder: 0, isFormatted: true, lineId: 'ln-1' }
  feed({ partialTranscript: 'the bridge opens', partialLineId: 'ln-1' })
  feed({ segments: [segment] })
  feed({ segments: [segment], partialTranscript: 'opens', partialTailTurnOrder: 0 })
  feed({ segments: [{ ...segment, text: 'the bridge opens' }] })
  const texts = () =>
    fakeDesktop
      .callsOf(liveCaptions.publish)
      .map(([, frame]) => frame?.lines.map(({ text, tail }) => `${text}|${tail}`))
  await expect.poll(texts).toEqual([['|the bridge opens'], ['the bridge|opens'], ['the bridge opens|']])
  feed({ status: 'complete' })
})

test('a failure never reaches the recording, and is logged once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const broken = { segments: null } as unknown as CaptureState
  feed(broken)
  feed(broken)
  expect(warn).toHaveBeenCalledOnce()
})
