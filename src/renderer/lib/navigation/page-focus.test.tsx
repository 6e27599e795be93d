import { Tabs, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { holdLostFocus, PAGE_ID } from './page-focus'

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
