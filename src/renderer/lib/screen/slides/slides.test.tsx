/*
 * Checks the path from slide text to what a person sees: requests to the main process, links and
 * lines made from hits, and the search hook in a rendered component. The desktop bridge is faked,
 * so each test sets the replies it needs and can inspect the exact arguments that were sent.
 */
import { type SlideHit, screenshotText } from '@bridge/namespaces/screenshot-text'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { refusal } from '@shared/results'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { slideHitHref, slideLinesByRecording } from './hits'
import { listScreenshotText, registerScreenshotText, searchSlideText } from './requests'
import { useSlideSearch } from './use-slide-search'

/**
 * A complete hit from which a test changes only the fields it is about.
 */
function hit(target: SlideHit['target'], changes: Partial<SlideHit> = {}): SlideHit {
  return { shotKey: 'k', screenshotId: null, atSeconds: 5, title: null, excerpt: 'the budget', target, ...changes }
}

/**
 * Shows the first excerpt, with dots while a search is pending, so old results and a running
 * search can be seen together.
 */
function Search({ query }: { query: string }) {
  const { data, pending } = useSlideSearch(query)
  return (
    <p>
      {data?.hits[0]?.excerpt ?? 'nothing'} {pending && '...'}
    </p>
  )
}

const cloud = { kind: 'cloud', transcriptId: 't 1' } as const
const session = { kind: 'session', sessionId: 's/1' } as const

// The ids hold a slash, a space and an ampersand on purpose: unescaped, they would split the path
// or start another query parameter.
test.each([
  [hit(session), '/screen-editor/s%2F1'],
  [hit(cloud), '/transcripts/t%201?t=5&tab=screenshots'],
  [hit(cloud, { screenshotId: 'a&b', atSeconds: 724 }), '/transcripts/t%201?t=724&tab=screenshots&shot=a%26b'],
])('%j opens %s', (found, href) => {
  expect(slideHitHref(found)).toBe(href)
})

test('a recording gets one line, from its first slide', () => {
  // The session hit gives no line, and the second cloud hit is passed over because its recording
  // already has one, so 5 seconds wins over 9.
  const hits = [hit(session), hit(cloud), hit(cloud, { atSeconds: 9 })]
  const lines = slideLinesByRecording(hits, (clock) => `On a slide at ${clock}`)
  expect([...lines]).toEqual([['t 1', 'On a slide at 0:05: the budget']])
})

test('only encrypted links leave the page', async () => {
  fakeDesktop.handle(screenshotText.register, () => ({ ok: true as const, engine: 'ready' as const, items: [] }))
  // One shot of each kind: the first passes unchanged, the second loses its plain http link and
  // has its NaN time turned into 0, and the third is dropped for its empty id.
  const shots = [
    { id: 's1', timestamp: 4, presignedUrl: 'https://a' },
    { id: 's2', timestamp: Number.NaN, presignedUrl: 'http://a' },
    { id: '', timestamp: 1, presignedUrl: null },
  ]
  await registerScreenshotText('t1', ['m1'], shots)
  const sent = [
    { id: 's1', timestamp: 4, url: 'https://a' },
    { id: 's2', timestamp: 0, url: null },
  ]
  expect(fakeDesktop.callsOf(screenshotText.register)).toEqual([
    [{ transcriptId: 't1', mediaIds: ['m1'], shots: sent }],
  ])
})

test('signed out, or without the main process, nothing is found; any other refusal is an error', async () => {
  // No handler is set yet, which stands for a missing main process.
  expect(await listScreenshotText('t1')).toEqual({ engine: 'unavailable', items: [] })
  fakeDesktop.handle(screenshotText.search, () => refusal('NO_USER', 'x'))
  expect(await searchSlideText('a')).toEqual({ hits: [], total: 0 })
  fakeDesktop.handle(screenshotText.search, () => refusal('QUERY_FAILED', 'x'))
  await expect(searchSlideText('a')).rejects.toThrow('Slide search failed (QUERY_FAILED)')
})

test('the search waits until the person pauses, and keeps what it found meanwhile', async () => {
  await pushCurrentUserToMain('ada')
  const found = (query: string) => ({ hits: [hit(cloud, { excerpt: `found ${query}` })], total: 1 })
  fakeDesktop.handle(screenshotText.search, (query) => ({ ok: true as const, ...found(query) }))
  const { rerender } = render(<Search query="b" />)
  rerender(<Search query="bu" />)
  // The spaces must be gone from the query that is sent, and the two shorter queries before it
  // must not be sent at all.
  rerender(<Search query=" bud " />)
  await expect.element(page.getByText('found bud')).toBeVisible()
  rerender(<Search query="budget" />)
  // The earlier result stays visible beside the dots until the new one arrives.
  await expect.element(page.getByText('found bud ...')).toBeVisible()
  await expect.element(page.getByText('found budget')).toBeVisible()
  // Going back to one letter clears the result without another request, as the list of calls below
  // confirms. The 5 in it is the default limit.
  rerender(<Search query="b" />)
  await expect.element(page.getByText('nothing')).toBeVisible()
  await expect
    .poll(() => fakeDesktop.callsOf(screenshotText.search))
    .toEqual([
      ['bud', 5],
      ['budget', 5],
    ])
})
