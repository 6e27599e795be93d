/*
 * Tests the small controls in a real browser, because focus rings, widths, image loading and text
 * direction depend on its behaviour. Most tests render a control, act on it as a user would and
 * wait for the result.
 */
import { render, renderHook } from '@test/pages/render'
import { Download } from 'lucide-react'
import type { FormEvent } from 'react'
import { describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Button } from './Button'
import { Checkbox } from './Checkbox'
import { cn } from './cn'
import { FactLine } from './FactLine'
import { Input } from './Input'
import { PhotoAvatar } from './PhotoAvatar'
import { ProgressBar } from './ProgressBar'
import { Segment, SegmentedControl } from './SegmentedControl'
import { SyncStatusBadge } from './SyncStatusBadge'
import { Tabs, TabsList, TabsTrigger } from './Tabs'
import { useBusyAction } from './use-busy-action'

test("cn lets the later class win, and knows our names from Tailwind's", () => {
  // `text-read` is a size and `text-tx2` a colour, `font-label` a weight and `font-sans` a family,
  // so all four stay. `p-3` replaces `p-2`, and `p-4` is switched off.
  expect(cn('text-read text-tx2 font-label font-sans', false, ['p-2', { 'p-3': true, 'p-4': false }])).toBe(
    'text-read text-tx2 font-label font-sans p-3',
  )
  // Every class in the first string meets a rival of its own kind in the second, such as `z-menu`
  // and `z-10`, or `surface-1` and `bg-pop`.
  expect(
    cn('text-ui rounded-card shadow-tier1 z-menu surface-1', 'text-note rounded-chip shadow-pop z-10 bg-pop'),
  ).toBe('text-note rounded-chip shadow-pop z-10 bg-pop')
})

test('a click on a tab opens it without the ring of the keyboard, which then starts from that tab', async () => {
  render(
    <Tabs defaultValue="notes">
      <input />
      <TabsList>
        <TabsTrigger value="notes">Notes</TabsTrigger>
        <TabsTrigger value="ask">Ask</TabsTrigger>
      </TabsList>
    </Tabs>,
  )
  const ask = page.getByRole('tab', { name: 'Ask' })
  // Typing first makes the browser treat the keyboard as the current input, so a focus set by
  // script would now show the ring.
  await userEvent.type(page.getByRole('textbox'), 'a')
  await ask.click()
  await expect.element(page.getByRole('tab', { name: 'Ask', selected: true })).toHaveFocus()
  expect(ask.element().matches(':focus-visible')).toBe(false)

  // The row of tabs is a single Tab stop, which must now be Ask and not the first tab.
  await page.getByRole('textbox').click()
  await userEvent.tab()
  await expect.element(ask).toHaveFocus()
})

test('Enter on a checkbox submits its form, and ticks nothing', async () => {
  // Without `preventDefault` the submission would navigate the test page away.
  const submit = vi.fn((event: FormEvent) => event.preventDefault())
  const tick = vi.fn()
  render(
    <form onSubmit={submit}>
      <Checkbox checked="indeterminate" onCheckedChange={tick} />
      <Button type="submit">Sign in</Button>
    </form>,
  )
  // The click also gives the checkbox the focus that Enter needs.
  await page.getByRole('checkbox').click()
  await userEvent.keyboard('{Enter}')
  expect(submit).toHaveBeenCalledOnce()
  // The one call comes from the click, which turns `indeterminate` into `true`. A second call
  // would mean that Enter ticked too.
  expect(tick.mock.calls).toEqual([[true]])
})

describe('a busy button', () => {
  // The spinner is 16 px beside a plain label, but takes the size of an icon it replaces:
  // `size-3.5` is 14 px.
  test.each([
    { kind: 'a label', children: ['Save'], spinnerSize: 16 },
    { kind: 'an icon and a label', children: [<Download key="icon" className="size-3.5" />, 'Save'], spinnerSize: 14 },
  ])('with $kind keeps its width and its name, and cannot be pressed', async ({ children, spinnerSize }) => {
    const { container, rerender } = render(<Button>{children}</Button>)
    // The font must be there before the first measurement, or its late arrival could change the
    // width by itself.
    await document.fonts.load('14px Onest')
    const button = page.getByRole('button', { name: 'Save' })
    const width = button.element().clientWidth

    rerender(<Button loading>{children}</Button>)
    await expect.element(button).toBeDisabled()
    await expect.element(button).toHaveAttribute('aria-busy', 'true')
    expect(button.element().clientWidth).toBe(width)
    // The spinner must be the sole icon left, so the download icon may not remain beside it.
    expect([...container.querySelectorAll('svg')].map((icon) => [icon.dataset.slot, icon.clientWidth])).toEqual([
      ['button-spinner', spinnerSize],
    ])
  })

  test.each([
    { hasMovedOn: false, endsOn: 'Save' },
    { hasMovedOn: true, endsOn: 'Next' },
  ])('leaves the focus on $endsOn when it is done', async ({ hasMovedOn, endsOn }) => {
    // The buttons are rendered separately, so `rerender` changes Save and leaves Next alone.
    const { rerender } = render(<Button>Save</Button>)
    render(<Button>Next</Button>)
    page.getByRole('button', { name: 'Save' }).element().focus()

    rerender(<Button loading>Save</Button>)
    // A disabled button loses the focus to the body. Waiting for that proves there is something to
    // give back.
    await expect.poll(() => document.activeElement).toBe(document.body)
    // Stands for a user who went elsewhere during the wait, from whom the focus must not be taken.
    if (hasMovedOn) page.getByRole('button', { name: 'Next' }).element().focus()
    rerender(<Button>Save</Button>)
    await expect.element(page.getByRole('button', { name: endsOn })).toHaveFocus()
  })

  test('gives the focus back to the field from which its form was sent', async () => {
    // Field and button are disabled together, as in a form being sent, but the focus was in the
    // field.
    const form = (isBusy: boolean) => (
      <>
        <Input aria-label="From" disabled={isBusy} />
        <Button loading={isBusy}>Save</Button>
      </>
    )
    const { rerender } = render(form(false))
    const field = page.getByRole('textbox', { name: 'From' })
    field.element().focus()
    rerender(form(true))
    await expect.poll(() => document.activeElement).toBe(document.body)
    rerender(form(false))
    await expect.element(field).toHaveFocus()
  })

  test('starts its action once for a double click, and again after a failure', async () => {
    // The first call fails and later ones succeed.
    const action = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('no')).mockResolvedValue('done')
    const [run] = renderHook(() => useBusyAction(action)).result.current

    // Both runs start before the first settles. The second finishes with undefined and does not
    // reach the action.
    expect(await Promise.allSettled([run(), run()])).toMatchObject([{ status: 'rejected' }, { value: undefined }])
    expect(await run()).toBe('done')
    // Three runs, but two calls: the one made during the wait did not count.
    expect(action).toHaveBeenCalledTimes(2)
  })
})

test('an avatar shows initials until a photo has loaded, and when it cannot be', async () => {
  // A data URL loads without a network.
  const photo = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'
  const { container, rerender } = render(<PhotoAvatar src="data:image/png,broken" fallback="ML" alt="Mara" />)
  const avatar = page.getByRole('img', { name: 'Mara' })
  // A failed source takes its `img` out of the page, which shows that the error has been handled.
  await expect.poll(() => container.querySelector('img')).toBeNull()

  rerender(<PhotoAvatar src={photo} fallback="ML" alt="Mara" />)
  // Right after the change the new photo has not loaded, so the initials must still be there.
  expect(container.textContent).toBe('ML')
  await expect.element(avatar).toHaveAttribute('data-photo-avatar', 'photo')
  expect(container.textContent).toBe('')

  // Taking the source away brings the initials back, though that photo had loaded before.
  rerender(<PhotoAvatar src={null} fallback="ML" alt="Mara" />)
  await expect.element(avatar).toHaveAttribute('data-photo-avatar', 'initials')
})

test('the sync badge shows work or failure in place of the level', async () => {
  const { rerender } = render(<SyncStatusBadge level="local" />)
  await expect.element(page.getByTestId('sync-status-badge')).toHaveAccessibleName('Local only')
  // The level is the highest one, yet the failure must show.
  rerender(<SyncStatusBadge level="everything" transient="failed" />)
  await expect.element(page.getByTitle('Failed')).toHaveAttribute('data-state', 'failed')
})

test.each(['ltr', 'rtl'])(
  'a date keeps its order beside a name of the other script, in a page that reads %s',
  (dir) => {
    // The first fact is Arabic and the `false` one must vanish without leaving a separator.
    const { container } = render(
      <p dir={dir}>
        <FactLine facts={['مارا', false, '10 January']} />
      </p>,
    )
    expect(container).toHaveTextContent('مارا · 10 January')
    const date = page.getByText('10 January').element().firstChild as Text
    // Measures where one letter is painted, since the text in the document keeps its order even
    // when the display does not.
    const leftOf = (letter: number) => {
      const range = document.createRange()
      range.setStart(date, letter)
      range.setEnd(date, letter + 1)
      return range.getBoundingClientRect().left
    }
    // Index 0 is the `1` and index 3 the `J`. The day must stand left of the month in both
    // directions.
    expect(leftOf(0)).toBeLessThan(leftOf('10 '.length))
  },
)

test('a progress bar never tells an impossible percentage', () => {
  // Zero is included because it is falsy and must still be announced as 0.
  const values = [0, 41.6, 250, -3, Number.NaN, null]
  const { container } = render(values.map((value) => <ProgressBar key={String(value)} value={value} />))
  // 41.6 is rounded to 42, while 250 and -3 are clamped to 100 and 0. `NaN` and null leave the
  // attribute out, which marks progress of unknown extent.
  expect([...container.children].map((bar) => bar.ariaValueNow)).toEqual(['0', '42', '100', '0', null, null])
})

test.each([
  ['{ArrowRight}', 'c'],
  ['{ArrowUp}', 'a'],
  ['{Home}', 'a'],
  ['{End}', 'c'],
])('in a group of choices %s picks as it moves', async (key, picked) => {
  const onValueChange = vi.fn()
  render(
    <SegmentedControl value="b" onValueChange={onValueChange}>
      {['a', 'b', 'c'].map((value) => (
        <Segment key={value} value={value}>
          {value}
        </Segment>
      ))}
    </SegmentedControl>,
  )
  // The click puts the focus on `b`. As `b` is already chosen, it reports no change.
  await page.getByRole('radio', { name: 'b' }).click()
  await userEvent.keyboard(key)
  // The pick follows the key press a moment later, hence the polling. The value stays `b`, as the
  // mock stores nothing.
  await expect.poll(() => onValueChange.mock.lastCall).toEqual([picked])
})
