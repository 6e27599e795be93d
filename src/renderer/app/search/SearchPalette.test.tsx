import { localSearch } from '@bridge/namespaces/offline/local-search'
import { TRANSCRIPTS_KEY } from '@renderer/lib/library/queries'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { queryClient } from '@renderer/lib/query-client'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import type { SearchReply } from '@shared/cloud/search'
import { asStagingId } from '@shared/ids'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { useLocation } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import SearchPalette from './SearchPalette'

const NOTHING: SearchReply = {
  query: '',
  terms: [],
  recordings: [],
  momentsStatus: 'not_requested',
  moments: [],
  people: [],
  collections: [],
}
const RENEWAL = { id: 't1', title: 'Renewal of the lease', createdAt: '2020-05-04T10:00:00Z', duration: 60 }
const hit = {
  clientStagingId: asStagingId('one'),
  createdAt: Date.UTC(2020, 4, 4, 10),
  durationSeconds: 60,
  atSeconds: 75,
}

const place = { path: '', state: null as unknown }

function Window({ onClose }: { onClose(): void }) {
  const { pathname, search, state } = useLocation()
  place.path = pathname + search
  place.state = state
  return <SearchPalette open onClose={onClose} />
}

async function openPalette({ route = '/', found = NOTHING }: { route?: string; found?: Partial<SearchReply> } = {}) {
  const cloud = fakeCloud()
  await storeSession()
  await pushCurrentUserToMain('mara')
  cloud.answer('GET /search', json({ ...NOTHING, ...found }))
  fakeDesktop.handle(localSearch.searchLocal, () => ({ ok: true as const, hits: [], total: 0 }))
  const onClose = vi.fn()
  render(<Window onClose={onClose} />, { route })
  const searched = () => cloud.requestsOf('GET /search').map(({ url }) => new URL(url).search)
  return { cloud, onClose, searched, box: page.getByRole('combobox') }
}

const rows = () => [...document.querySelectorAll('[role=option]')].map((row) => row.textContent)
const selected = () => document.querySelector('[role=option][aria-selected=true]')?.textContent

test('before anything is typed it offers places and things to do, and asks nobody', async () => {
  const { searched } = await openPalette()
  await expect.element(page.getByRole('option', { name: 'Calendar' })).toBeVisible()
  await expect.element(page.getByRole('option', { name: 'Record a meeting' })).toBeVisible()
  expect([searched(), fakeDesktop.callsOf(localSearch.searchLocal)]).toEqual([[], []])
})

test('below a title bar it is no higher than elsewhere', async () => {
  const bar = document.body.appendChild(document.createElement('div'))
  bar.dataset.titleBar = ''
  onTestFinished(() => bar.remove())
  const recordings = Array.from({ length: 40 }, (_, index) => ({ ...RENEWAL, id: `t${index}` }))
  const { box } = await openPalette({ found: { recordings } })
  await box.fill('renewal')
  await expect.poll(() => rows().length).toBeGreaterThan(10)
  expect(page.getByRole('dialog').element().getBoundingClientRect()).toMatchObject({ height: 600 })
})

test('begins with the text that it was opened for', async () => {
  useFramePanels.getState().open('search', 'renewal')
  onTestFinished(useFramePanels.getState().close)
  const { box } = await openPalette()
  await expect.element(box).toHaveValue('renewal')
  useFramePanels.getState().open('search')
  expect(useFramePanels.getState().searchText).toBe('')
})

test('finds what is in the account and what is here, each recording once, and Enter opens the first', async () => {
  const { onClose, searched, box } = await openPalette({ found: { recordings: [RENEWAL], terms: ['renewal'] } })
  const hits = [
    { ...hit, transcriptId: 't1', title: 'Renewal of the lease', excerpt: 'The renewal is in May.' },
    { ...hit, transcriptId: null, title: 'Only here', excerpt: 'No renewal.' },
  ]
  fakeDesktop.handle(localSearch.searchLocal, () => ({ ok: true as const, hits, total: 2 }))
  // Where a question would go changes with the page behind.
  let shown: (string | null)[] = []
  onClose.mockImplementation(() => {
    shown = rows()
  })
  await box.fill('renewal')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(shown).toEqual([
    'Renewal of the leaseMay 4, 2020The renewal is in May.1:15Enter',
    'Only hereMay 4, 2020No renewal.1:15',
    'Ask AI across your recordings: “renewal”',
    expect.stringContaining('Search inside transcripts for “renewal”'),
  ])
  await expect.poll(() => place.path).toBe('/transcripts/t1?t=75')
  expect(searched()).toEqual(['?q=renewal&limit=5'])
  expect(fakeDesktop.callsOf(localSearch.searchLocal)).toEqual([['renewal', 5]])
})

test('what this computer has not read yet is found as soon as it has', async () => {
  const { box } = await openPalette()
  const found = { hits: [{ ...hit, transcriptId: null, title: 'Only here', excerpt: null }], total: 1 }
  const searches = () => fakeDesktop.callsOf(localSearch.searchLocal).length
  fakeDesktop.handle(localSearch.searchLocal, () =>
    searches() < 3 ? { ok: true as const, hits: [], total: 0, isBehind: true } : { ok: true as const, ...found },
  )
  await box.fill('greenhouse')
  await expect.element(page.getByRole('option', { name: 'Only here' })).toBeVisible()
})

test('after a look inside the transcripts that failed, there can be another one', async () => {
  const { cloud, box } = await openPalette()
  await box.fill('renewal')
  await expect.element(page.getByText('No results for “renewal”')).toBeVisible()
  const look = page.getByRole('option', { name: 'Search inside transcripts for' })
  const moments = [{ recording: RENEWAL, atSec: 60, text: 'the renewal' }]
  cloud.answer('GET /search', json({ error: 'Down' }, 500), json({ ...NOTHING, moments }))
  await look.click()
  await expect.element(page.getByText('Search is not available right now.')).toBeVisible()
  await look.click()
  await expect.element(page.getByRole('group', { name: 'Inside transcripts' })).toBeVisible()
  await expect.element(look).not.toBeInTheDocument()
})

test('what was renamed since the last search has its new name in the next one', async () => {
  const { cloud, searched, box } = await openPalette({ found: { recordings: [RENEWAL] } })
  await box.fill('lease')
  await expect.poll(selected).toContain('Renewal of the lease')
  // A text that is back before the palette has noticed the change is not searched again.
  await box.fill('renewal')
  await expect.poll(searched).toHaveLength(2)
  cloud.answer('GET /search', json({ ...NOTHING, recordings: [{ ...RENEWAL, title: 'Lease until 2030' }] }))
  await box.fill('lease')
  await expect.poll(selected).toContain('Lease until 2030')
})

test('a word that was only said shows its line, and Enter leads there', async () => {
  const text = `${'Well, as I said before, and as everybody knows. '.repeat(9)}The cormorants are back.`
  const { box } = await openPalette({
    found: { recordings: [{ ...RENEWAL, said: { atSec: 108, text } }], terms: ['cormorants'] },
  })
  await box.fill('cormorants')
  await expect.poll(selected).toMatch(/^Renewal of the leaseMay 4, 2020\.\.\..*The cormorants are back\.1:48Enter$/)
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => place.path).toBe('/transcripts/t1?t=108')
})

test('Ctrl Enter looks inside the transcripts, first at a few places and then at all', async () => {
  const moments = Array.from({ length: 5 }, (_, index) => ({ recording: RENEWAL, atSec: index * 60, text: 'renewal' }))
  const { onClose, searched, box } = await openPalette({ found: { moments, momentsStatus: 'timed_out' } })
  await box.fill('renewal')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.element(page.getByRole('option', { name: 'Show all 5 matches inside transcripts' })).toBeVisible()
  await expect.element(page.getByText('There may be more places than these.')).toBeVisible()
  const groups = page.getByRole('group', { name: 'Inside transcripts' }).getByRole('option')
  expect(groups.elements()).toHaveLength(3)
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(() => groups.elements().length).toBe(5)
  expect(searched()).toContain('?q=renewal&limit=50&include=moments')
  expect(onClose).not.toHaveBeenCalled()
})

test.each([
  ['/', '/ask', { askQuestion: 'what was agreed?' }],
  ['/transcripts/t7', '/transcripts/t7', { askQuestion: 'what was agreed?' }],
])('a question typed over %s is asked at %s', async (route, path, state) => {
  const { onClose, box } = await openPalette({ route })
  await box.fill('what was agreed?')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onClose).toHaveBeenCalled()
  await expect.poll(() => place).toEqual({ path, state })
})

test('the arrows move the selection, which stays while results arrive; a word being composed moves nothing', async () => {
  const people = ['Ann', 'Anna'].map((name) => ({ name, recordingCount: 2 }))
  const { onClose, box } = await openPalette({ found: { people } })
  await box.fill('ann')
  await expect.poll(selected).toBe('Ann2 recordingsEnter')
  box.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }))
  expect(onClose).not.toHaveBeenCalled()
  await userEvent.keyboard('{ArrowDown}')
  expect(selected()).toBe('Anna2 recordingsEnter')
  expect(document.getElementById(box.element().getAttribute('aria-activedescendant') ?? '')?.textContent).toBe(
    selected(),
  )
})

test('a search that fails says so and keeps what was found here; one that finds nothing says what Enter does', async () => {
  const { cloud, box } = await openPalette()
  await box.fill('qqqzzz')
  await expect.element(page.getByText('No results for “qqqzzz”')).toBeVisible()
  expect(selected()).toContain('Search inside transcripts')
  await expect.element(page.getByText('Press Enter to look inside transcripts too.')).toBeVisible()
  // For a question, Enter asks.
  await box.fill('qqqzzz what did we promise?')
  await expect.element(page.getByText('No results for “qqqzzz what did we promise?”')).toBeVisible()
  await expect.element(page.getByText('Press Enter to look inside transcripts too.')).not.toBeInTheDocument()
  cloud.answer('GET /search', json({ error: 'Down' }, 500))
  const hits = [{ ...hit, transcriptId: null, title: 'Only here', excerpt: null }]
  fakeDesktop.handle(localSearch.searchLocal, () => ({ ok: true as const, hits, total: 1 }))
  await box.fill('😀'.repeat(120))
  await expect.element(page.getByText('Search is not available right now.')).toBeVisible()
  await expect.element(page.getByRole('option', { name: 'Only here' })).toBeVisible()
})

test('without the cloud, recordings that are only here leave room for those of the account', async () => {
  const { createdAt } = RENEWAL
  const onlyHere = [1, 2, 3, 4, 5].map((n) => ({
    id: `local:${n}`,
    fileName: `Lease ${n}`,
    createdAt,
    isDesktopOnly: true,
  }))
  queryClient.setQueryData(TRANSCRIPTS_KEY, [...onlyHere, { id: 't1', fileName: RENEWAL.title, createdAt }])
  const { cloud, box } = await openPalette()
  cloud.answer('GET /search', json({ error: 'Down' }, 500))
  await box.fill('lease')
  await expect.element(page.getByRole('option', { name: RENEWAL.title })).toBeVisible()
})
