/*
 * Tests the consent form and the recorder in a real browser page, with a constant tone as
 * microphone and a clock that can jump. They follow a sample from consent through recording to
 * saving, and cover the ways it can fail: too short, refused, left too early, blocked by another
 * recording or by the system. Most checks go by the visible text and by the button that has focus,
 * so a change of wording in the word lists can break them.
 */
import { recording } from '@bridge/namespaces/recording'
import { system } from '@bridge/namespaces/system'
import { VOICE_CONSENT_V3_VERSION, VOICE_CONSENT_VERSION } from '@shared/cloud/voices'
import { deferred } from '@shared/deferred'
import { SECOND } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { constantStream } from '@test/pages/sound'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { VoiceConsent } from './VoiceConsent'
import { VoiceSampleRecorder, VoiceSampleRejected } from './VoiceSampleRecorder'

const button = (name: string) => page.getByRole('button', { name, exact: true })

/** A microphone, and a clock that can be put forward. */
function fakeMicrophone() {
  // Every call gets a stream of its own. That matters because the recorder stops the tracks after
  // each sample, and an ended track cannot be used again.
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => constantStream(0.1))
  // The real clock is bound before it is replaced; looked up later, it would be the fake calling
  // itself. Time still runs normally, with the skipped part added: `skip(60)` puts it one minute
  // ahead.
  const now = performance.now.bind(performance)
  let skipped = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now() + skipped)
  return {
    open,
    skip: (seconds: number) => {
      skipped += seconds * SECOND
    },
  }
}

// The spies sit on browser objects that all the tests share, so they are taken off before the next
// test puts on its own.
beforeEach(() => void vi.restoreAllMocks())

test('nobody is recorded before they have agreed, and the words are those of the version that is sent', async () => {
  const { open } = fakeMicrophone()
  const onAgree = vi.fn()
  const { rerender } = render(<VoiceConsent consentVersion={VOICE_CONSENT_VERSION} onAgree={onAgree} />)
  await expect.element(page.getByText('deletes the recording')).toBeVisible()
  await expect.element(button('Agree and go on')).toBeDisabled()
  // The space goes to whatever has focus. That the button can be clicked afterwards shows that the
  // checkbox had it and is now ticked.
  await userEvent.keyboard(' ')
  await button('Agree and go on').click()
  expect(onAgree).toHaveBeenCalledOnce()
  expect(open).not.toHaveBeenCalled()

  rerender(<VoiceConsent consentVersion={VOICE_CONSENT_V3_VERSION} onAgree={onAgree} />)
  await expect.element(page.getByText('so that you can listen to it')).toBeVisible()
  await expect.element(page.getByText('deletes the recording')).not.toBeInTheDocument()
})

test('a sample that is too short is not sent, a long one ends by itself, and only a refusal throws it away', async () => {
  const microphone = fakeMicrophone()
  // The two failures differ on purpose. After a plain error the sample is kept and Save works
  // again; after a `VoiceSampleRejected` its message is shown and the recorder goes back to Start.
  const onSubmit = vi
    .fn()
    .mockRejectedValueOnce(new Error(''))
    .mockRejectedValueOnce(new VoiceSampleRejected('Nobody could be heard.'))
  const onCancel = vi.fn()
  render(<VoiceSampleRecorder consentVersion={VOICE_CONSENT_VERSION} onSubmit={onSubmit} onCancel={onCancel} />)
  await button('Start').click()
  await expect.element(button('Stop')).toBeVisible()
  await button('Stop').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('at least 10 seconds')
  expect(onSubmit).not.toHaveBeenCalled()

  await button('Again').click()
  await expect.element(button('Stop')).toHaveFocus()
  // The counter must have passed one second first, which proves that the recording loop is
  // running. The jump of 60 seconds then takes it over the limit, and Save appears without a click
  // on Stop.
  await expect.element(page.getByText(/^0:0[1-9]$/)).toBeVisible()
  microphone.skip(60)
  await expect.element(button('Save')).toHaveFocus()
  await button('Save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('was not saved')
  // `onCancel` is a mock that removes nothing, so the recorder stays on the page and the same
  // sample can be saved a second time.
  await button('Cancel').click()
  expect(onCancel).toHaveBeenCalledOnce()
  await button('Save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Nobody could be heard.')
  await expect.element(button('Start')).toHaveFocus()
  expect(onSubmit.mock.calls[0]).toEqual([expect.objectContaining({ type: 'audio/webm;codecs=opus' }), 'en'])
})

test('a microphone that opens after the person has left is closed at once', async () => {
  const { open } = fakeMicrophone()
  // Holds the microphone back until the test resolves it, so that the unmount falls between asking
  // for the stream and getting it. The track must then read 'ended', although no recording began.
  const opened = deferred<MediaStream>()
  open.mockReturnValue(opened.promise)
  const { unmount } = render(
    <VoiceSampleRecorder consentVersion={VOICE_CONSENT_VERSION} onSubmit={vi.fn()} onCancel={() => {}} />,
  )
  await button('Start').click()
  await expect.poll(() => open).toHaveBeenCalled()
  unmount()
  const stream = constantStream(0.1)
  opened.resolve(stream)
  await expect.poll(() => stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended'])
})

test('the microphone stays closed while another window records, and the system may have switched it off', async () => {
  const { open } = fakeMicrophone()
  fakeDesktop.handle(recording.getState, () => ({ kind: 'screen' }) as never)
  render(<VoiceSampleRecorder consentVersion={VOICE_CONSENT_VERSION} onSubmit={vi.fn()} onCancel={() => {}} />)
  await button('Start').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Something is being recorded')
  expect(open).not.toHaveBeenCalled()

  fakeDesktop.handle(recording.getState, () => ({ kind: 'none' }) as never)
  // The same browser error is used twice. Here the system still grants access, so it is read as
  // another program holding the microphone.
  open.mockRejectedValue(new DOMException('in use', 'NotReadableError'))
  await button('Again').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Another program uses the microphone')
  // Access is withdrawn only while the microphone is being opened, after the first check has
  // passed. The expected message therefore depends on access being looked at again once opening
  // has failed.
  open.mockImplementation(async () => {
    fakeDesktop.handle(system.checkMediaAccess, () => 'denied' as const)
    throw new DOMException('in use', 'NotReadableError')
  })
  await button('Again').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('may not use the microphone')
})
