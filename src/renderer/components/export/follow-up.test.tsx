/*
 * Renders the follow-up e-mail card in a browser page and checks the address that its button
 * opens. `draft` does the common part: it puts a spy on `window.open`, renders the card, presses
 * the button and returns what was opened as a URL. The tests then read the recipients from its
 * path and the text from its `body` parameter. One test answers cloud requests with fakes, the
 * other gives local attendees and expects no request at all.
 */
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { FollowUpEmailCard } from './FollowUpEmailCard'

const ITEM = { action: 'Send the deck', owner: 'Ann', due: 'Friday' }

afterEach(() => vi.restoreAllMocks())

async function draft(props: Partial<Parameters<typeof FollowUpEmailCard>[0]>, actionItems = [ITEM]) {
  // The spy has to be there before the click, or a real window would open and nothing would be
  // recorded.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  render(<FollowUpEmailCard online emailData={() => ({ title: 'Plan', actionItems })} {...props} />)
  await page.getByRole('button', { name: 'Draft follow-up email' }).click()
  // The card may first wait for answers, so the call is polled for rather than expected right
  // after the click.
  await expect.poll(() => open.mock.calls).toHaveLength(1)
  return new URL(String(open.mock.lastCall?.[0]))
}

test('a draft goes to the people invited, without rooms and oneself, and links to what is shared', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const people = [
    { name: 'Ann', email: 'Ann@x.example' },
    { name: 'Harbour Room', email: 'r@x.example' },
    { name: null, email: 'mara@example.com' },
  ]
  cloud.answer('GET /people/in-recording/t1', json({ transcriptId: 't1', people }))
  cloud.answer(
    'GET /transcripts/t1/sharing',
    json({ sharing: { link_enabled: true, link_require_auth: true, link_url: 'https://q.example/1' } }),
  )
  const link = await draft({ cloudTranscriptId: 't1' })
  expect(link.pathname).toBe('ann@x.example')
  expect(link.searchParams.get('body')).toMatch(/Thank you.*- Ann: Send the deck \(Friday\).*https:\/\/q\.example\/1/s)
})

test('a long draft of a recording on this computer leaves its text on the clipboard, and asks nobody', async () => {
  const cloud = fakeCloud()
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
  const toasts = watchToasts()
  // Eighty equal items make the text too long for a link, so `body` is missing and the clipboard
  // is written once.
  const many = Array.from({ length: 80 }, () => ITEM)
  const link = await draft({ localAttendees: ['Bo <bo@x.example>', 'Cy'] }, many)
  expect([link.pathname, link.searchParams.get('body')]).toEqual(['bo@x.example', null])
  expect(write).toHaveBeenCalledOnce()
  expect(toasts()).toEqual([expect.stringContaining('The text is on the clipboard')])
  expect(cloud.requestsOf()).toEqual([])
})
