import { offlineChapters } from '@bridge/namespaces/offline/chapters'
import { offlineHub } from '@bridge/namespaces/offline/hub'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { MissingSummary } from './MissingSummary'
import { toParagraphs } from './paragraphs'

const STAGING_ID = asStagingId('a')

function drawMissingSummary({ modelReady = true, isEnriching = false, error = '' }) {
  const { markComplete, reset } = useOfflineEnrichStore.getState()
  onTestFinished(reset)
  if (error) markComplete(STAGING_ID, { ok: false, error })
  fakeDesktop.handle(offlineChapters.status, () => ({ finishing: isEnriching, modelReady }))
  return render(<MissingSummary stagingId={STAGING_ID} isEnriching={isEnriching} />).container
}

test.each([
  [{ isEnriching: true }, /comes next/],
  [{ isEnriching: true, modelReady: false }, /no language model.*Open Local Mode settings.*cloud AI instead/],
  [{ error: 'no_local_model_ready_install_one' }, /no summary yet.*Write the summary$/],
  [{ error: 'cancelled' }, /no summary yet/],
  [{ error: 'empty_output', isEnriching: true }, /could not be written.*Try again.*cloud AI instead/],
])('with %j the place of the summary says %s', async (state, expected) => {
  const place = drawMissingSummary(state)
  await expect.poll(() => place.textContent).toMatch(expected)
})

test('another try shows as running, and as failed again when it is refused', async () => {
  const place = drawMissingSummary({ error: 'unknown_error' })
  let refuse = () => {}
  const refused = new Promise<void>((resolve) => {
    refuse = resolve
  })
  fakeDesktop.handle(offlineHub.rerunAutoEnrich, () => refused.then(() => refusal('BUSY', '')))
  await expect.poll(() => place.querySelector('button')).not.toBeNull()
  place.querySelector('button')?.click()
  await expect.poll(() => place.textContent).toMatch(/is being written/)
  refuse()
  await expect.poll(() => place.textContent).toMatch(/could not be written/)
})

test('a paragraph ends with its speaker, a long pause, its chapter, or its sentence once it is full', () => {
  const long = 'word '.repeat(90).trim()
  const lines = [
    [0, 'A', 'One'],
    [1, 'A', ' two.'],
    [2, 'B', 'Three.'],
    [3, 'B', ' '],
    [9, 'B', 'Four.'],
    [10, 'B', long],
    [11, 'B', 'ends.'],
    [12, 'B', 'Five.'],
  ] as const
  const segments = lines.map(([second, speaker, text]) => ({
    start: second * 1000,
    end: second * 1000 + 900,
    speaker,
    text,
  }))
  const chapters = [0, 10].map((start) => ({ start, end: start + 10, headline: '', summary: '' }))
  expect(toParagraphs(segments, chapters).map(({ text, opens }) => [text, ...opens])).toEqual([
    ['One two.', 0],
    ['Three.'],
    ['Four.'],
    [`${long} ends.`, 1],
    ['Five.'],
  ])
})
