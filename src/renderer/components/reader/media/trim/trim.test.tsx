/*
 * Checks trimming from the arithmetic of ranges up to the menu, the dialog and the toasts. Plain
 * values come first, then a real audio element under the playback hook, then clicks through the
 * page against a fake desktop or a fake cloud. Those last tests set the replies before rendering
 * and watch the toasts before the action that should raise one.
 */
import { offlineTrim } from '@bridge/namespaces/offline/trim'
import { createWavBlob } from '@renderer/lib/audio/wav-blob'
import { SECOND } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render, renderHook } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { MoreMenu } from '../../frame/MoreMenu'
import { cloudTrimRefusalKey, trimRefusalKey } from './refusals'
import { readCloudTrim } from './trim-menu-items'
import { silencesFromWords, trimPrefill, trimRangeProblem } from './trim-range'
import { useCloudTrimmedPlayback } from './use-cloud-trimmed-playback'
import { useTrimMenu } from './use-trim-menu'

// The silence after 481 is 119 s, one short of the 120 that count as long, so nothing is cut.
// After 3907 it is 2820 s, and the end becomes 3907 + 5 = 3912. A duration that is no number
// counts as 0.
test.each([
  { duration: 600, lastSpeech: 590, endSec: 600, silenceSec: null },
  { duration: 600, lastSpeech: null, endSec: 600, silenceSec: null },
  { duration: 600, lastSpeech: 481, endSec: 600, silenceSec: null },
  { duration: 6727, lastSpeech: 3907, endSec: 3912, silenceSec: 2820 },
  { duration: Number.NaN, lastSpeech: 10, endSec: 0, silenceSec: null },
])('a recording of $duration s with its last word at $lastSpeech is offered up to $endSec', (given) => {
  const { duration, lastSpeech, endSec, silenceSec } = given
  expect(trimPrefill(duration, lastSpeech)).toEqual({ startSec: 0, endSec, silenceSec })
})

test('only a part of the recording can be kept', () => {
  const problems = [trimRangeProblem(0, 600, 600), trimRangeProblem(10, 5, 600), trimRangeProblem(null, 5, 600)]
  expect(problems).toEqual(['v2TrimWhole', 'v2ClipEndBeforeStart', 'v2ClipTimeInvalid'])
  expect([trimRangeProblem(0, 300, 600), trimRangeProblem(10, 700, 600)]).toEqual([null, 'v2TrimBeyondEnd'])
  // `WRITE_FAILED` and `?` are in no table, so they fall back to the general message, which for
  // this computer depends on whether a trim or an undo failed.
  expect([trimRefusalKey('SYNCING', false), trimRefusalKey('WRITE_FAILED', true), cloudTrimRefusalKey('?')]).toEqual([
    'v2TrimBlockedSyncing',
    'v2TrimUndoFailed',
    'v2TrimFailed',
  ])
  // Undefined must not turn into null, since the menu hides its entries for the one and offers a
  // trim for the other.
  expect([readCloudTrim(undefined), readCloudTrim(null), readCloudTrim({ startSec: 3, endSec: 1 })]).toEqual([
    undefined,
    null,
    null,
  ])
})

test('a silence is where no word lasts, also one without an end', () => {
  // Out of order on purpose, in milliseconds. The word at 3000 has no end and lies inside the
  // first one; the last has no start and is dropped, or the final silence would begin at 15.
  const words = [
    { start: 2500, end: 9000 },
    { start: 1000, end: 2000 },
    { start: 3000 },
    { start: Number.NaN, end: 15_000 },
  ]
  // The gap from 2 to 2.5 is missing because it is shorter than the minimum of 1 s.
  expect(silencesFromWords(words, 1 / SECOND, 20, 1)).toEqual([
    { start: 0, end: 1 },
    { start: 9, end: 20 },
  ])
  // Without words nothing is known about silence, so the whole length is not reported as one.
  expect(silencesFromWords([], 1, 20)).toEqual([])
})

test('the player stays inside what a trim in the cloud has left, and plays it again from its start', async () => {
  const media = new Audio(URL.createObjectURL(createWavBlob([new Int16Array(20 * 16_000)])))
  // The duration is known only from here on, and the seeks below need it.
  await new Promise((resolve) => media.addEventListener('loadedmetadata', resolve, { once: true }))
  const { unmount } = renderHook(() => useCloudTrimmedPlayback(media, { startSec: 3, endSec: 10 }))
  onTestFinished(() => media.pause())
  await expect.poll(() => media.currentTime).toBe(3)
  media.currentTime = 15
  // While a seek is under way this yields false, so only the place where the player settles can
  // match 10.
  await expect.poll(() => !media.seeking && media.currentTime).toBe(10)
  // Playback starts at the end of the kept part, so it must jump back to 3. A time below 9 shows
  // that it did not go on from 10.
  await media.play()
  await expect.poll(() => media.currentTime).toBeGreaterThanOrEqual(3)
  expect(media.currentTime).toBeLessThan(9)
  // Once the hook is gone the same seek to 15 has to hold, which shows that its listeners went
  // with it.
  unmount()
  media.currentTime = 15
  await new Promise((resolve) => media.addEventListener('seeked', resolve, { once: true }))
  expect(media.currentTime).toBeGreaterThanOrEqual(15)
})

/**
 * A hook can run only inside a component, so this one passes the hook's result to the menu as its
 * single part.
 */
function Menu({ recording }: { recording: ReturnType<typeof openRecording> }) {
  return <MoreMenu parts={[useTrimMenu(recording)]} />
}

async function choose(name: string) {
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name }).click()
}

test('a trim on this computer says why it was refused, then how far it is, and can be undone', async () => {
  const toasts = watchToasts()
  // The handlers read these two variables at each call, so changing them midway changes the next
  // reply without a new handler.
  let undo: { savedAt: number; expiresAt: number } | null = null
  let refusal: 'SYNCING' | null = 'SYNCING'
  fakeDesktop.handle(offlineTrim.status, () => ({ blocked: refusal, undo }))
  fakeDesktop.handle(offlineTrim.options, () =>
    refusal
      ? { ok: false as const, code: refusal, error: '' }
      : { ok: true as const, durationSec: 600, lastSpeechSec: 300, hasVideo: false },
  )
  fakeDesktop.handle(offlineTrim.run, () => {
    // From now on the status reports something to undo, which brings the undo entry into the menu.
    undo = { savedAt: 1, expiresAt: 2 }
    return { ok: true as const }
  })
  // Refused although the status offers it, to see the code end up as a message.
  fakeDesktop.handle(offlineTrim.undo, () => ({ ok: false as const, code: 'NOTHING' as const, error: '' }))
  const reader = fakeReaderPage()
  reader.clock.publish({ currentTime: 200 } as HTMLMediaElement)
  render(inReader(<Menu recording={openRecording()} />, reader))
  await choose('Trim recording...')
  await expect.poll(toasts).toEqual([expect.stringContaining('on its way to the cloud')])
  refusal = null
  await choose('Trim recording...')
  // The last word ends at 300 and 5 s are left after it: 305 s, shown as 5:05.
  await expect.element(page.getByLabelText('To')).toHaveValue('5:05')
  await page.getByLabelText('From').fill('1:00')
  await page.getByRole('button', { name: 'Trim', exact: true }).click()
  await expect.poll(toasts).toContainEqual(expect.stringContaining('The recording is trimmed'))
  expect(fakeDesktop.callsOf(offlineTrim.run)).toEqual([[{ clientStagingId: 'a', startSec: 60, endSec: 305 }]])
  // The player stood at 200 and 60 s went from the front, so the same moment now lies at 140.
  expect(reader.seek).toHaveBeenCalledWith(140)
  await choose('Undo trim')
  await expect.poll(toasts).toContainEqual(expect.stringContaining('no trim to undo'))
})

test('the cloud must confirm a trim, and only the owner is offered one', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer('GET /transcripts/t1/trim', json({ durationSec: 600 }))
  // A bare success carries neither the id nor the trim that the next test's reply has, so the
  // dialog must stay open with an error.
  cloud.answer('POST /transcripts/t1/trim', json({ success: true }))
  const recording = (changes: object) => openRecording({ id: 't1', status: 'completed', trim: null, ...changes })
  const { rerender } = render(inReader(<Menu recording={recording({ isOwner: false })} />))
  // For someone else's recording the only part of the menu has no entries, and then the button is
  // missing too.
  await expect.element(page.getByRole('button', { name: 'More actions' })).not.toBeInTheDocument()
  rerender(inReader(<Menu recording={recording({})} />))
  await choose('Trim recording...')
  await page.getByLabelText('To').fill('1:00')
  await page.getByRole('button', { name: 'Trim', exact: true }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('was not trimmed')
  // The start was never touched, so it is sent as the offered 0.
  expect(await cloud.requestsOf('POST')[0]?.json()).toEqual({ startSec: 0, endSec: 60 })
})

// The last word ends at 20.5 s. An end at 10 s cuts speech, and the toast must speak of the
// summary; an end at 60 s loses only silence, and it must not.
test.each([
  ['words', '0:10', true],
  ['silence', '1:00', false],
])('whoever cuts %s off a shared recording hears what becomes of its summary', async (_, end, isHidden) => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer('GET /transcripts/t1/trim', json({ durationSec: 600, lastSpeechSec: 20.5 }))
  cloud.answer('POST /transcripts/t1/trim', json({ success: true, transcriptId: 't1', trim: {} }))
  // The link is off, so the one recipient alone makes this recording a shared one.
  cloud.answer('GET /transcripts/t1/sharing', json({ sharing: { link_enabled: false, recipients: [{ id: 'r1' }] } }))
  const recording = openRecording({ id: 't1', status: 'completed', trim: null, summaryMarkdown: 'Done.' })
  render(inReader(<Menu recording={recording} />))
  const toasts = watchToasts()
  await choose('Trim recording...')
  await page.getByLabelText('To').fill(end)
  await page.getByRole('button', { name: 'Trim', exact: true }).click()
  await expect.poll(toasts).toEqual([expect.stringContaining('The recording is trimmed')])
  expect(toasts()[0]?.includes('Others see the summary again')).toBe(isHidden)
})
