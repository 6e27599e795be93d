import { Button } from '@renderer/components/ui/Button'
import { Tabs, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { render } from '@test/pages/render'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { holdLostFocus, PAGE_ID, useSecondPressGuard } from './page-focus'

/** As a card of the settings, whose rows are drawn anew at each step. */
function Page({ step }: { step: 'failed' | 'loading' | 'loaded' }) {
  return (
    <main ref={holdLostFocus} id={PAGE_ID} tabIndex={-1}>
      <button type="button">Before</button>
      <section className="contents">
        <div data-testid="card">
          <div key={step}>{step !== 'loading' && <button type="button">{step}</button>}</div>
        </div>
      </section>
      <button type="button">After</button>
    </main>
  )
}

test('what stands around a button that is removed has the focus, until something takes it', async () => {
  const { rerender } = render(<Page step="failed" />)
  page.getByRole('button', { name: 'failed' }).element().focus()
  rerender(<Page step="loading" />)
  const card = page.getByTestId('card')
  await expect.element(card).toHaveFocus()
  rerender(<Page step="loaded" />)
  await userEvent.tab()
  await expect.element(page.getByRole('button', { name: 'loaded' })).toHaveFocus()
  expect(card.element().hasAttribute('tabindex')).toBe(false)

  rerender(<Page step="loading" />)
  await expect.element(card).toHaveFocus()
  const after = page.getByRole('button', { name: 'After' }).element()
  takeLostFocus(after)
  expect(document.activeElement).toBe(after)
})

function Choices({ names }: { names: string[] }) {
  return (
    <main ref={holdLostFocus} id={PAGE_ID} tabIndex={-1}>
      <Tabs defaultValue="Original">
        <TabsList>
          {names.map((name) => (
            <TabsTrigger key={name} value={name}>
              {name}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
    </main>
  )
}

test('a group of tabs hands the focus on to one of them', async () => {
  const { rerender } = render(<Choices names={['Original', 'German']} />)
  page.getByRole('tab', { name: 'German' }).element().focus()
  rerender(<Choices names={['Original']} />)
  await expect.element(page.getByRole('tab', { name: 'Original' })).toHaveFocus()
})

function Form() {
  const [isBusy, setBusy] = useState(false)
  useSecondPressGuard()
  const start = () => {
    setBusy(true)
    page.getByRole('textbox').element().focus()
  }
  return (
    <p>
      Words before <input />
      <Button loading={isBusy} onClick={start}>
        Start
      </Button>
      and words after
    </p>
  )
}

test('the second press of a button that is busy by then selects no word, and leaves the focus where the first put it', async () => {
  render(<Form />)
  await page.getByRole('button', { name: 'Start' }).dblClick()
  await expect.element(page.getByRole('button')).toBeDisabled()
  expect(getSelection()?.toString()).toBe('')
  await expect.element(page.getByRole('textbox')).toHaveFocus()

  await page.getByText('and words after').dblClick()
  expect(getSelection()?.toString()).not.toBe('')
})
