/*
 * Drives the title bar in a browser against a fake desktop bridge, which records calls and can
 * push window events. The tests follow pointer, keys and focus through the maximise button and its
 * menu, then check which buttons the launch values allow and how the bar shares the pin with the
 * macOS sidebar row.
 */
import { appWindow } from '@bridge/namespaces/window'
import { launchValues } from '@renderer/lib/desktop'
import type { LaunchValues } from '@shared/launch-values'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MacSidebarTitleRow } from './MacSidebarTitleRow'
import { TitleBar } from './TitleBar'

function launchWith(values: Partial<LaunchValues>) {
  // The components read this one shared object while they render, so it is changed in place,
  // before `render`, and put back from the copy when the test ends.
  const before = { ...launchValues }
  Object.assign(launchValues, values)
  onTestFinished(() => void Object.assign(launchValues, before))
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const buttonNames = () => [...document.querySelectorAll('button')].map((each) => each.ariaLabel)

test('Maximise maximises by pointer and key, follows the window, and opens the places by the down key', async () => {
  render(<TitleBar />)
  await button('Maximise').click()
  // A pointer left on the button would count as resting there and open the menu after 600 ms.
  await userEvent.unhover(button('Maximise'))
  // The press alone does not change the label; only this report does.
  fakeDesktop.push(appWindow.onMaximizedChange, true)
  await expect.element(button('Restore')).toBeVisible()

  button('Restore').element().focus()
  await userEvent.keyboard('{Enter}')
  // One call from the click and one from Enter, so the key press did not count twice.
  expect(fakeDesktop.callsOf(appWindow.toggleMaximize)).toHaveLength(2)

  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('menuitem', { name: 'Left half' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  expect(fakeDesktop.callsOf(appWindow.snap)).toEqual([['left-half']])
  // The button had the focus when the menu opened, so it gets it back.
  await expect.element(button('Restore')).toHaveFocus()
})

test('the places open under a resting pointer, and give the focus back to the text when it moves on', async () => {
  render(
    <>
      <TitleBar />
      <input aria-label="Notes" />
    </>,
  )
  // This puts the focus into the text, which the button notes when the menu opens.
  await page.getByRole('textbox').click()
  await button('Maximise').hover()
  await expect.element(page.getByRole('menu')).toBeVisible()
  // Leaving the button starts the 300 ms until the menu closes, and the next expectation waits
  // that out.
  await page.getByRole('textbox').hover()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})

// A window with a system frame needs no buttons here. On macOS the system draws its own window
// buttons, so the bar keeps only the pin and the places.
test.each<[Partial<LaunchValues>, string[]]>([
  [{ isFrameless: false }, []],
  [{ canStayOnTop: false }, ['Minimise', 'Maximise', 'Close the window']],
  [{ platform: 'darwin' }, ['Keep on top', 'Place the window']],
])('the buttons with %o', (values, expected) => {
  launchWith(values)
  render(<TitleBar />)
  expect(buttonNames()).toEqual(expected)
})

test('on macOS the bar steps aside for the sidebar, and the pin holds when it comes back', async () => {
  launchWith({ platform: 'darwin' })
  render(<TitleBar />)
  const sidebar = render(<MacSidebarTitleRow />)
  // Only the sidebar row's pin is left. Polling gives the bar time to render again after the row
  // has mounted.
  await expect.poll(buttonNames).toEqual(['Keep on top'])
  await button('Keep on top').click()

  // Unmounting runs the row's effect cleanup, which brings the bar's buttons back. Its pin is a
  // new instance that reads the shared store, hence the label for unpinning.
  sidebar.unmount()
  await expect.poll(buttonNames).toEqual(['Stop keeping on top', 'Place the window'])
  await button('Stop keeping on top').click()
  expect(fakeDesktop.callsOf(appWindow.setAlwaysOnTop)).toEqual([[true], [false]])
})
