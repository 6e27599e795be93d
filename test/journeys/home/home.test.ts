/*
 * Drives the start page of the signed-in application and compares it with what the cloud service
 * holds. One test seeds a recording with an open action item, ticks it off, takes that back and
 * ticks it again, reading the requests and the open total from the service. The other begins with
 * an empty account and follows the suggested first step as the answers given in the welcome change
 * it.
 */
import type { OpenActionItemsReply } from '@shared/cloud/calendar'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, failOnPageErrors } from '../support/page-steps'

const ITEM = { key: 'k1', action: 'Send the tide tables', owner: null, due: 'Friday', done: false }

test('Home shows what is open and when it was recorded, and what is ticked off there is done for good', async () => {
  const { page, cloud, account } = await launchSignedIn({
    prepare: ({ cloud, account }) =>
      void seedTranscripts(cloud, account, [{ name: 'Harbour bridge review', actionItems: [ITEM] }]),
  })
  failOnPageErrors(page)
  await page.locator('[data-home-face=working]').waitFor()
  await page.getByRole('img', { name: /in 1 recording in the last 7 days/ }).waitFor()

  const open = async () => (await cloud.call<OpenActionItemsReply>(account, 'GET', '/action-items')).body.openTotal
  const item = page.getByRole('checkbox', { name: ITEM.action })
  // Body and status stay together, so the poll below passes once both changes were answered with
  // 200.
  const changes = () => cloud.requestsTo('/action-items/').map(({ body, status }) => ({ body, status }))
  // "Undo" stays for seconds only.
  await Promise.all([page.getByRole('button', { name: 'Undo' }).click(), item.click()])
  // Both changes have to arrive, in this order: the tick, then its undo.
  await expect.poll(changes).toEqual([
    { body: { done: true }, status: 200 },
    { body: { done: false }, status: 200 },
  ])
  expect(await item.getAttribute('aria-checked')).toBe('false')
  expect(await open()).toBe(1)
  await item.click()
  // Polled because the click returns before the service has stored the change; the total goes from
  // 1 to 0.
  await expect.poll(open).toBe(0)

  await page
    .getByRole('link', { name: /Harbour bridge review/ })
    .first()
    .click()
  await page.getByRole('heading', { level: 1, name: 'Harbour bridge review' }).waitFor()
})

test('somebody new gets four ways to begin, and the welcome puts the right one first', async () => {
  const { page } = await launchSignedIn()
  failOnPageErrors(page)
  // A function, since the value is read twice: 'record' at first, 'captions' after the welcome.
  const lead = () => page.locator('[data-lead]').getAttribute('data-start')
  await page.getByText('0 of 6').waitFor()
  expect(await lead()).toBe('record')

  await page.getByRole('navigation', { name: 'Main' }).getByText('Help').click()
  await page.getByRole('button', { name: 'Replay the welcome' }).click()
  await page.getByRole('button', { name: 'Reading what others say' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('button', { name: 'Look around' }).click()
  await expect.poll(lead).toBe('captions')

  await page.getByRole('button', { name: 'Do it: Ask about a recording' }).click()
  await expectAt(page, '/ask', 'Ask')
})
