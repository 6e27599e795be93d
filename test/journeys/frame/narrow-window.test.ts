/*
 * Shows the application in small windows and measures the layout in the page itself. The first
 * test visits a list of addresses at a width of 640 px, collects layout faults on each, and then
 * compares the width of the main part with the sidebar folded and unfolded. The second halves the
 * height as well and checks that a list, a focused row and a title can still be seen.
 */
import { nav } from '@bridge/namespaces/nav'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, WEEK_TITLE } from '../support/page-steps'

const PAGES = [
  ['/settings?section=general', 'Settings'],
  ['/transcripts', 'All recordings'],
  ['/settings?section=about', 'Settings'],
  ['/settings?section=local', 'Settings'],
  ['/settings?section=models', 'Settings'],
  ['/settings?section=try', 'Settings'],
  ['/settings?section=appearance', 'Settings'],
  ['/record', 'Record'],
  ['/upload', 'Transcribe'],
  ['/ask', 'Ask'],
  ['/calendar', WEEK_TITLE],
  ['/people', 'People'],
  ['/collections', 'Collections'],
  ['/help', 'Help'],
  ['/support', 'Your questions'],
  ['/recover', 'Recover recordings'],
  // The day on which it is drawn, which need not be the one on which the test began.
  ['/', /^\w+day, \w+ \d+$/],
] as const

/** Runs in the page. Lists the words that are split over two lines, and the parts that scroll sideways. */
function findLayoutFaults(main: Element): string[] {
  const faults: string[] = []
  const texts = document.createTreeWalker(main, NodeFilter.SHOW_TEXT)
  // One range is moved from word to word, since only its rectangles are needed.
  const range = document.createRange()
  while (texts.nextNode()) {
    const text = texts.currentNode
    // Text for screen readers is squeezed into a tiny box, where its words would count as broken.
    if (text.parentElement?.closest('.sr-only')) continue
    // Takes runs of letters with white space or the end of the text on both sides. A word with a
    // hyphen is passed over, as it may rightly break there.
    for (const word of text.textContent?.matchAll(/(?<!\S)\p{L}+(?!\S)/gu) ?? []) {
      range.setStart(text, word.index)
      range.setEnd(text, word.index + word[0].length)
      // A range has a rectangle for each line that it touches, so two different tops mean that the
      // word goes on in the next line.
      if (new Set([...range.getClientRects()].map(({ top }) => top)).size > 1) faults.push(`broken word: ${word[0]}`)
    }
  }
  for (const element of [main, ...main.querySelectorAll('*')]) {
    // The main element is measured in any case, others only if they can scroll sideways.
    const scrolls = element === main || getComputedStyle(element).overflowX === 'auto'
    // Both widths are rounded to whole pixels, so one pixel of difference is let through: 301 in
    // 300 passes, 302 does not.
    if (scrolls && element.scrollWidth > element.clientWidth + 1) faults.push(`overflow: ${element.className}`)
  }
  return faults
}

test('at 640 px the sidebar gives up its width, and no page breaks a word or scrolls sideways', async () => {
  const { app, page } = await launchSignedIn({
    controlled: true,
    prepare: ({ cloud, account }) => void seedTranscripts(cloud, account, [{ name: 'Harbour bridge review' }, {}]),
  })
  await page.setViewportSize({ width: 640, height: 800 })
  for (const [address, title] of PAGES) {
    await app.control.push(nav.onNavigateTo, address)
    await expectAt(page, address, title)
    // Playwright sends the function to the page as source text, so it can use nothing from this
    // module. Polling gives the layout time to settle, and the message names the address that
    // failed.
    await expect.poll(() => page.getByRole('main').evaluate(findLayoutFaults), { message: address }).toEqual([])
  }

  const pageWidth = () => page.getByRole('main').evaluate((main) => main.clientWidth)
  const withIconsOnly = await pageWidth()
  // More than 560 of 640 px leaves less than 80 for the sidebar. Unfolded, it has to take more
  // than 200.
  expect(withIconsOnly).toBeGreaterThan(560)
  await page.getByRole('button', { name: 'Show the whole sidebar' }).click()
  await expect.poll(pageWidth).toBeLessThan(440)
  await page.getByRole('navigation', { name: 'Main' }).getByRole('link', { name: 'People' }).click()
  // Following a link folds the sidebar again, and the page gets back exactly the width it had.
  await expect.poll(pageWidth).toBe(withIconsOnly)
})

test('at 200 % zoom on a small screen a page scrolls as a whole, so that the keyboard reaches a list with room to read', async () => {
  const { page } = await launchSignedIn({
    prepare: ({ cloud, account }) => void seedTranscripts(cloud, account, [{ name: 'Harbour bridge review' }, {}]),
  })
  // A screen of 1280 by 800 at 200 % leaves this many CSS pixels.
  await page.setViewportSize({ width: 640, height: 400 })
  await page.keyboard.press('Control+2')
  await expectAt(page, '/transcripts', 'All recordings')
  const heightOf = (part: string) => page.locator(part).evaluate(({ clientHeight }) => clientHeight)
  const isInView = (element: Locator) =>
    element.evaluate((element) => {
      const { left, top, bottom } = element.getBoundingClientRect()
      // Asks what is drawn 5 px in from the left edge at half height. Outside the window the
      // answer is null, and under another element it is that element, so both give false.
      return element.contains(document.elementFromPoint(left + 5, (top + bottom) / 2))
    })
  const row = page.getByRole('link', { name: 'Harbour bridge review' })
  await row.waitFor()
  expect(await heightOf('[data-recording-list]')).toBeGreaterThan(200)
  await row.focus()
  // Focusing the row scrolls it into view, which works only if the page around the list can
  // scroll.
  await expect.poll(() => isInView(row)).toBe(true)

  await page.keyboard.press('Enter')
  const title = page.getByRole('heading', { level: 1, name: 'Harbour bridge review' })
  await expect.poll(() => isInView(title)).toBe(true)
  expect(await heightOf('[data-reader-transcript-scroll]')).toBeGreaterThan(200)
})
