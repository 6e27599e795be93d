/*
 * Runs the dialog for translating and tidying up in a browser page, with the desktop side replaced
 * by fakes. The tests set the fake replies, click through the dialog by its visible words, and
 * then read back which calls reached the desktop side. The last test needs no dialog and checks
 * only how durations are worded.
 */
import { postProcessing } from '@bridge/namespaces/post-processing'
import { getT } from '@renderer/lib/i18n'
import { followPostProcessing } from '@renderer/lib/post-processing/store'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LLM } from '@test/pages/fake-local-mode'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ApplyPostProcessingModal } from './ApplyPostProcessingModal'
import { formatBulkEta } from './bulk-estimate'
import { applyWords } from './words'

/**
 * The exact match matters: "Translate" is also the beginning of the longer label that the checkbox
 * has on the Translated tab.
 */
const action = (name: string) => page.getByRole('checkbox', { name, exact: true })

test('a translation is queued with what shall be tidied up in it, and a refusal leaves the dialog open', async () => {
  await pushCurrentUserToMain('mara')
  fakeLocalMode({ ready: [LLM.small] })
  const onClose = vi.fn()
  fakeDesktop.handle(postProcessing.enqueue, () => ({ code: 'BAD_INPUT' as const, error: 'no text' }))
  render(<ApplyPostProcessingModal transcriptId="t1" transcriptText="Um, hello." onClose={onClose} />)
  const queue = page.getByRole('button', { name: /^Queue/ })
  // No language is picked yet, so there is nothing that could be queued.
  await expect.element(queue).toBeDisabled()
  await page.getByRole('radio', { name: 'Translate into German' }).click()
  // The two filler choices exclude each other. The second click swaps remove for keep and the
  // third swaps it back, so the translation and one filler choice make the 2 actions counted
  // below.
  await action('Remove filler words').click()
  await action('Preserve filler words').click()
  await action('Remove filler words').click()
  await expect.element(queue).toHaveTextContent('Queue 2 actions')
  await queue.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('no text')
  // Takes the first argument of the first call. The empty default lets the expectations below fail
  // with a readable message if no call was made.
  const [[job] = []] = fakeDesktop.callsOf(postProcessing.enqueue)
  expect(job).toMatchObject({ transcriptId: 't1', userId: 'mara', sourceText: 'Um, hello.', targetLanguage: 'de' })
  expect(JSON.parse(job?.togglesJson ?? '')).toEqual({
    toggles: ['translation', 'filler_words_remove'],
    options: { targetLanguage: 'de', targetSection: 'original' },
  })
  expect(onClose).not.toHaveBeenCalled()
  // The dialog is still open with its choices, so the same button can queue again once the reply
  // is a success.
  fakeDesktop.handle(postProcessing.enqueue, () => ({ queueItemId: 'q' }))
  await queue.click()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})

test('a translation is only tidied up, and without one nothing of the original can be', async () => {
  fakeLocalMode({ ready: [LLM.small] })
  fakeDesktop.handle(postProcessing.enqueue, () => ({ queueItemId: 'q' }))
  const modal = (targetSection: 'original' | 'translated') => (
    <ApplyPostProcessingModal transcriptId="t1" targetSection={targetSection} shownLanguage="de" onClose={() => {}} />
  )
  const { rerender } = render(modal('original'))
  await action('Auto punctuation').click()
  // Translate was picked already, so this click drops it. The punctuation picked before goes with
  // it, since on the original it only applies to a new translation.
  await action('Translate').click()
  await expect.element(action('Auto punctuation')).toBeDisabled()
  await expect.element(action('Auto punctuation')).not.toBeChecked()
  rerender(modal('translated'))
  await expect.element(action('Translate is unavailable on the Translated tab')).toBeDisabled()
  await action('Auto punctuation').click()
  await page.getByRole('button', { name: 'Queue 1 action' }).click()
  await expect.poll(() => fakeDesktop.callsOf(postProcessing.enqueue)).toHaveLength(1)
  const [[job] = []] = fakeDesktop.callsOf(postProcessing.enqueue)
  // The job itself names no target language because nothing is translated. The language of the
  // tidied translation travels in the options instead, taken from `shownLanguage`.
  expect([job?.targetLanguage, JSON.parse(job?.togglesJson ?? '').options]).toEqual([
    null,
    { targetLanguage: 'de', targetSection: 'translated' },
  ])
})

test('a transcript that is being changed shows how far that is, under whichever id it was queued', async () => {
  // What `followPostProcessing` returns is run at the end of the test, so that its listener
  // doesn't outlive it.
  onTestFinished(followPostProcessing())
  render(<ApplyPostProcessingModal transcriptId="local:a" onClose={() => {}} />)
  // The status names the transcript `a` while the dialog was opened with `local:a`. Both have to
  // be taken for the same transcript.
  const job = { queueItemId: 'q', transcriptId: 'a', errorMessage: null, targetLanguage: 'de', displayName: null }
  fakeDesktop.push(postProcessing.onStatus, { ...job, status: 'running', progressPct: 40 })
  await expect.element(page.getByText('This transcript is being changed, 40 %')).toBeVisible()
  await page.getByRole('button', { name: 'Stop it' }).click()
  // Stopping goes by the id of the queue item, not by that of the transcript.
  expect(fakeDesktop.callsOf(postProcessing.cancel)).toMatchObject([[{ queueItemId: 'q' }]])
  fakeDesktop.push(postProcessing.onStatus, { ...job, status: 'cancelled', progressPct: 40 })
  await expect.element(action('Translate')).toBeVisible()
})

test('several recordings are queued together, without those that are in the language already', async () => {
  await pushCurrentUserToMain('mara')
  fakeLocalMode({ ready: [LLM.small] })
  fakeDesktop.handle(postProcessing.estimateBulk, () => ({ etaSeconds: 90 }))
  fakeDesktop.handle(postProcessing.enqueueBulk, () => ({ jobIds: ['a', 'b'] }))
  const languages = { t1: 'en', t2: null, t3: 'fr' }
  // The dialog learns the spoken languages from the cached transcript list, so it has to be filled
  // before rendering.
  queryClient.setQueryData(
    queryKeys.transcripts,
    Object.entries(languages).map(([id, language]) => ({ id, language })),
  )
  const onClose = vi.fn()
  const ids = Object.keys(languages)
  render(<ApplyPostProcessingModal transcriptId="" isBulkMode bulkTranscriptIds={ids} onClose={onClose} />)
  await expect.element(page.getByText('About 1 minute 30 seconds in all')).toBeVisible()
  // French leaves out `t3`. `t2` has no known language and stays in, which gives the `t1` and `t2`
  // expected at the end.
  await page.getByRole('radio', { name: 'Translate into French' }).click()
  await expect.element(page.getByText('1 recording is in this language already')).toBeVisible()
  await page.getByRole('button', { name: 'Queue 1 action' }).click()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  expect(fakeDesktop.callsOf(postProcessing.enqueueBulk)).toMatchObject([[{ transcriptIds: ['t1', 't2'] }]])
})

// The cases sit around the borders: just below and above a minute, a whole number of minutes, a
// fraction of a second, and values that are no usable duration.
test.each([
  [90, '1 minute 30 seconds'],
  [120, '2 minutes'],
  [119.5, '2 minutes'],
  [60.4, '1 minute 1 second'],
  [59.2, '60 seconds'],
  [0.3, '1 second'],
  [0, 'under a second'],
  [Number.NaN, 'under a second'],
])('%d seconds are told as "%s"', (seconds, text) => {
  expect(formatBulkEta(seconds, getT(applyWords).t)).toBe(text)
})
