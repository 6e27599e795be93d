import { PAGE_ID } from '@renderer/lib/navigation/page-focus'
import RecordPage from '@renderer/pages/record/RecordPage'
import { fakeLocalRecorder } from '@test/pages/fake-local-recorder'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { NewMenu } from './NewMenu'

test('whoever asks for a meeting on the page where meetings start can type its title at once', async () => {
  await fakeLocalRecorder()
  render(
    <>
      <NewMenu />
      <main id={PAGE_ID} tabIndex={-1}>
        <RecordPage />
      </main>
    </>,
  )
  await page.getByRole('button', { name: 'New' }).click()
  await page.getByRole('menuitem', { name: 'Record a meeting' }).click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  const title = page.getByLabelText('Title')
  await expect.element(title).toHaveFocus()
  await userEvent.keyboard('Budget')
  await expect.element(title).toHaveValue('Budget')
})
