/*
 * Follows the notes of a running cloud meeting from the editor to the database and back out
 * through the clipboard. A template lays down headings, text in two scripts is typed under the
 * first, and a large picture is dropped below it. The stored markdown is polled until it matches,
 * and only then is the editor's content copied, so that the picture is in place by that time. The
 * line times are read last, from the same stored row.
 */
import { parseNoteLineTimes } from '@shared/notes/line-times'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { startMeeting } from '../support/meeting-steps'

/** The stored notes of the running meeting, with the picture's address replaced by its size. */
function storedNotes(page: Page) {
  return page.evaluate(async () => {
    const [meeting] = await desktopAPI.meetingSessions.list()
    const row = await desktopAPI.notes.load(meeting?.id ?? '')
    const [address = ''] = /\/media\/note-picture[^)]+/.exec(row?.raw_content ?? '') ?? []
    // The picture is fetched and measured, so the comparison also shows that its bytes arrived
    // whole: 20,000,000 / 1e6 gives "20 MB".
    const size = address && `${(await (await fetch(address)).blob()).size / 1e6} MB`
    return { markdown: row?.raw_content.replace(address, size), times: row?.line_times_json }
  })
}

test('a template of the service gives the notes their headings, and words, times and a dropped 20 MB picture are stored', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const { page } = await launchSignedIn({ env: sound.env })
  await startMeeting(page, { engine: 'cloud' })
  await page.getByRole('button', { name: 'Template' }).click()
  await page.getByRole('button', { name: 'Stand-up', exact: true }).click()

  const notes = page.getByRole('textbox', { name: 'My notes' })
  await notes.locator('h1 + p').first().click()
  await page.keyboard.type('予算は重要\nالميزانية')
  await notes.evaluate((editor) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([new Uint8Array(20_000_000)], 'board.png', { type: 'image/png' }))
    // The drop needs a point inside the editor, because an editor places dropped content by the
    // pointer's coordinates.
    const { x, y } = editor.getBoundingClientRect()
    const drop = { dataTransfer, clientX: x + 99, clientY: y + 20, bubbles: true, cancelable: true }
    editor.dispatchEvent(new DragEvent('drop', drop))
  })

  await expect
    .poll(async () => (await storedNotes(page)).markdown, { timeout: 120_000 })
    .toBe('# Done\n\n予算は重要\n\nالميزانية\n\n![](20 MB)\n\n# Next\n\n# Blockers')
  // Other programs cannot reach the picture's address.
  const copied = await notes.evaluate((editor) => {
    // The selection is made by script, so the event is sent by hand to let the editor take note of
    // it before the copy.
    getSelection()?.selectAllChildren(editor)
    document.dispatchEvent(new Event('selectionchange'))
    const clipboardData = new DataTransfer()
    editor.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
    const [, picture = ''] = clipboardData.getData('text/html').split('<img src="')
    return { begin: picture.slice(0, 22), length: picture.indexOf('"') }
  })
  // The text begins right after the opening quote, so the index of the next quote is the address's
  // length. Base64 turns 3 bytes into 4 characters: 20,000,000 bytes make 6,666,667 groups, the
  // last one padded, which is 26,666,668 characters after the 22 of the prefix.
  expect(copied).toEqual({ begin: 'data:image/png;base64,', length: 22 + 26_666_668 })
  const times = parseNoteLineTimes((await storedNotes(page)).times)
  // Headings from the template and the picture have no time; the two typed lines do.
  expect(times.map(({ text }) => text)).toEqual(['予算は重要', 'الميزانية'])
  // The window's own handling of dropped files would call the picture unusable.
  expect(await page.getByText('board.png').count()).toBe(0)
})
