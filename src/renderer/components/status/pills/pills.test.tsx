/*
 * Renders the pills in a browser page and checks their text, their buttons and where these lead.
 * State goes in through the stores or through fakeDesktop, as pushed events and handlers. Results
 * are read from the text of the container, from the address and from the recorded desktop calls.
 * The stores outlive a single test, so a test sets the entries it depends on.
 */
import { panelFocus } from '@bridge/namespaces/notes-panel'
import { postProcessing } from '@bridge/namespaces/post-processing'
import { recording } from '@bridge/namespaces/recording'
import { transcript } from '@bridge/namespaces/transcript'
import { type TranscriptionJob, useQueueStatusStore } from '@renderer/lib/local-mode/transcriptions'
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { type PostProcessingItem, usePostProcessingStore } from '@renderer/lib/post-processing/store'
import type { UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { useUploadStore } from '@renderer/lib/upload/store'
import { DAY } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import type { ReactNode } from 'react'
import { useLocation } from 'react-router'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { PostProcessingPill } from './PostProcessingPill'
import { QueueStatusStrip } from './QueueStatusStrip'
import { RecordingPill } from './RecordingPill'
import { formatTime, SyncIndicator } from './SyncIndicator'

/**
 * The address is kept in an attribute and not as text, or it would end up in the textContent that
 * the tests compare.
 */
function Address() {
  const { pathname, search } = useLocation()
  return <data value={pathname + search} />
}

/**
 * Both readers poll, so a check waits for the page to catch up with a click or a change in a
 * store.
 */
function show(pill: ReactNode) {
  const { container } = render(
    <>
      {pill}
      <Address />
    </>,
  )
  return {
    text: () => expect.poll(() => container.textContent),
    address: () => expect.poll(() => container.querySelector('data')?.value),
  }
}

/**
 * Ids follow the position: the first job is q0 with t0, the second q1 with t1. The tests tell by
 * them which job was acted on.
 */
function postProcess(...jobs: Partial<PostProcessingItem>[]) {
  const items = jobs.map((job, index) => ({ queueItemId: `q${index}`, transcriptId: `t${index}`, ...job }))
  usePostProcessingStore.setState({ items: items as PostProcessingItem[] })
}

test('post-processing shows the running job before a waiting one, and cancels that one', async () => {
  postProcess({ status: 'pending' }, { status: 'running', progressPct: 42 })
  // The "+1" is the waiting job. textContent joins the parts of a pill without a space.
  await show(<PostProcessingPill />)
    .text()
    .toBe('Applying... 42%+1')
  await page.getByRole('button', { name: 'Cancel post-processing' }).click()
  expect(fakeDesktop.callsOf(postProcessing.cancel)).toMatchObject([[{ queueItemId: 'q1' }]])
})

test('finished jobs come newest first and open their recording where it is now, also when that cannot be asked', async () => {
  // The failed job ended later, 2 against 1, so it comes first although the other one succeeded.
  postProcess({ status: 'failed', completedAt: 2 }, { status: 'completed', completedAt: 1, targetLanguage: 'sv' })
  const pill = show(<PostProcessingPill />)
  await page.getByRole('button', { name: 'Failed - Retry' }).click()
  // No handler for resolveTranscriptId is set yet, so the job's own id is used.
  await pill.address().toBe('/transcripts/t0')

  fakeDesktop.handle(transcript.resolveTranscriptId, () => ({
    kind: 'media' as const,
    transcriptId: 'synced',
    stagingId: null,
  }))
  // Pressing retry has dismissed the failed job, which brings up the completed one. Its address
  // must now hold the id from the handler, not t1.
  await page.getByRole('button', { name: 'Done - View' }).click()
  await pill.address().toBe('/transcripts/synced?tab=translated')
  // Viewing a completed job does not dismiss it, so that takes a press of its own.
  await page.getByRole('button', { name: 'Dismiss' }).click()
  await pill.text().toBe('')
})

test('the recording pill prefers the notes panel, which a screen recording does not have', async () => {
  // A panel that reports itself focused is enough: the first press must leave the address at "/".
  fakeDesktop.handle(panelFocus.focusPanel, () => ({ focused: true }))
  const pill = show(<RecordingPill />)
  fakeDesktop.push(recording.subscribe, { kind: 'live', isOwner: false, interrupted: null })
  await page.getByRole('button', { name: 'Recording' }).click()
  await pill.address().toBe('/')

  fakeDesktop.push(recording.subscribe, { kind: 'screen', isOwner: true, interrupted: null })
  await page.getByRole('button', { name: 'Recording the screen' }).click()
  await pill.address().toBe('/record?tab=screen')
  // The one call comes from the first press. A screen recording goes to its page without asking
  // for the panel.
  expect(fakeDesktop.callsOf(panelFocus.focusPanel)).toHaveLength(1)
})

test('the strip counts only jobs of the transcribe hub, and leads to the tab of the freshest', async () => {
  // This job is the freshest by far, but its panel is no tab of the hub, so the strip must stay
  // empty.
  const jobs: Record<string, Partial<TranscriptionJob>> = { test: { sourcePanel: 'offline-tab-test', updatedAt: 9 } }
  // The copy matters: `jobs` is changed in place below, and the same object again would not count
  // as a change in the store.
  const publish = () => useQueueStatusStore.setState({ jobs: { ...jobs } as Record<string, TranscriptionJob> })
  publish()
  const strip = show(<QueueStatusStrip />)
  await strip.text().toBe('')

  jobs.link = { sourcePanel: 'social', status: 'queued', position: 2, updatedAt: 2 }
  jobs.file = { sourcePanel: 'upload', status: 'running', displayName: 'Talk', updatedAt: 1 }
  publish()
  await strip.text().toBe('Local transcription+1Queued · 2 ahead')
  await page.getByRole('button').click()
  await strip.address().toBe('/upload')
  expect(useTranscribeHubStore.getState().activeTab).toBe('social')
})

test('the strip shows no full bar while the summary is written', async () => {
  // The percentage is 100 on purpose: only the stage can keep the bar from being full. A bar
  // without aria-valuenow has no known value.
  const job = { sourcePanel: 'upload', status: 'running', stage: 'enriching', percent: 100 } as TranscriptionJob
  useQueueStatusStore.setState({ jobs: { job } })
  show(<QueueStatusStrip />)
  await expect.element(page.getByRole('progressbar')).not.toHaveAttribute('aria-valuenow')
})

// In the third row the failed and the pending upload wait, which makes 2. In the fourth the
// running upload is the other work that lets the failure show, and in the fifth there is none.
test.each<[UploadQueueItem['status'][], 'online' | 'offline', string]>([
  [[], 'online', ''],
  [['completed'], 'offline', 'All syncedjust now'],
  [['failed', 'pending', 'completed'], 'offline', 'Offline, 2 uploads wait'],
  [['uploading', 'failed'], 'online', '1 upload failed'],
  // The activity line says it.
  [['failed'], 'online', ''],
  [['completed', 'uploading'], 'online', 'Syncing'],
  [['completed'], 'online', 'All syncedjust now'],
])('uploads that are %j while %s', async (statuses, network, expected) => {
  const items = statuses.map((status, index) => {
    return { id: `${index}`, friendlyName: 'Demo', status, phase: null, updatedAt: Date.now() } as UploadQueueItem
  })
  useUploadStore.setState({ queue: items })
  // No transcription left by an earlier test may count as other work.
  useQueueStatusStore.setState({ jobs: {} })
  const indicator = show(<SyncIndicator />)
  window.dispatchEvent(new Event(network))
  // The page is shared with later tests, so the network is put back even when the check below
  // fails.
  onTestFinished(() => void window.dispatchEvent(new Event('online')))
  await indicator.text().toBe(expected)
})

test('the age of the last upload', () => {
  // These are values for the current time, with the upload at 0. The first one therefore puts the
  // upload a minute into the future.
  const ages = [-60_000, 59_999, 3_540_000, DAY]
  expect(ages.map((age) => formatTime(0, age))).toEqual(['just now', 'just now', '59m ago', '24h ago'])
})
