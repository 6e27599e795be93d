/*
 * Checks the ways out of a failure while drawing: leaving the page, trying it again, and the
 * window's own fallback when no page boundary stands between.
 */
import { render } from '@test/pages/render'
import { Route, Routes } from 'react-router'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { PageErrorBoundary } from './PageErrorBoundary'
import { WindowErrorBoundary } from './WindowErrorBoundary'

/**
 * Reads `fault` at each draw, so a test can mend it from outside by changing the object; that
 * alone draws nothing anew.
 */
function Broken({ fault }: { fault: { isThere: boolean } }) {
  if (fault.isThere) throw new Error('a page that throws')
  return <p>Mended</p>
}

function renderBrokenPage() {
  const fault = { isThere: true }
  render(
    <PageErrorBoundary>
      <Routes>
        <Route path="/" element={<p>At home</p>} />
        <Route path="/broken" element={<Broken fault={fault} />} />
      </Routes>
    </PageErrorBoundary>,
    { route: '/broken' },
  )
  return fault
}

test('a page that throws can be left', async () => {
  // The fault stays, so only the navigation can have cleared the failure.
  renderBrokenPage()
  await page.getByRole('alert').getByRole('link', { name: 'Go to Home' }).click()
  await expect.element(page.getByText('At home')).toBeVisible()
})

test('a page that throws can be tried again', async () => {
  // Mended after the first draw has thrown; the retry then draws the same route again.
  renderBrokenPage().isThere = false
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByText('Mended')).toBeVisible()
})

test('a failure outside the page leaves a window that can be loaded again', async () => {
  render(
    <WindowErrorBoundary>
      <Broken fault={{ isThere: true }} />
    </WindowErrorBoundary>,
  )
  await expect.element(page.getByRole('button', { name: 'Load it again' })).toBeVisible()
})
