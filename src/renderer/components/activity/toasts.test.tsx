import { Tabs, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { notify } from '@renderer/lib/notify'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { Toasts } from './Toasts'

test('a click on a toast leaves the focus where it is, and the next click elsewhere is not lost', async () => {
  render(
    <>
      <Tabs defaultValue="transcript">
        <TabsList>
          <TabsTrigger value="transcript">Transcript</TabsTrigger>
          <TabsTrigger value="summary">Summary</TabsTrigger>
        </TabsList>
      </Tabs>
      <input />
      <Toasts />
    </>,
  )
  const field = page.getByRole('textbox')
  const summary = page.getByRole('tab', { name: 'Summary' })
  await field.click()
  notify('success', 'Renamed', { duration: Infinity })
  await page.getByText('Renamed').click()
  await expect.element(field).toHaveFocus()
  await summary.click()
  await expect.element(summary).toHaveAttribute('aria-selected', 'true')
})
