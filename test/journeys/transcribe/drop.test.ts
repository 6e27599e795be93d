/*
 * Sends made-up drag events to the page and checks the hint shown while files hover, the refusal
 * and the list of chosen files. The steps build on each other: a refused file leaves the page
 * where it was, a mixed drop opens the upload page, and a later drop adds to the same list.
 */
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

import { expectAt, failOnPageErrors } from '../support/page-steps'

test('dropped sound and video go to Transcribe, anything else is refused in words', async () => {
  const { page } = await launchSignedIn()
  failOnPageErrors(page)
  const drag = (type: string, ...names: string[]) =>
    page.evaluate(
      ({ type, names }) => {
        // Built inside the page, since browser objects cannot be passed in from the test. The
        // files are empty, so only their names can decide.
        const dataTransfer = new DataTransfer()
        for (const name of names) dataTransfer.items.add(new File([], name))
        document.body.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
      },
      { type, names },
    )

  // What the files entered first may be replaced meanwhile, and then never reports that they have left it.
  await drag('dragenter', 'minutes.pdf')
  // Two enters are followed by one leave. A plain count of them would stay at one and keep the
  // hint.
  await drag('dragenter', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor()
  await drag('dragleave', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor({ state: 'detached' })

  await drag('dragenter', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor()
  await drag('drop', 'minutes.pdf')
  await page.getByText('Drop to transcribe').waitFor({ state: 'detached' })
  await page.getByText('minutes.pdf cannot be transcribed').waitFor()
  await expectAt(page, '/')

  // The unusable file must not hold back the other, whose ending is in capitals.
  await drag('drop', 'minutes.pdf', 'TALK.MKV')
  await expectAt(page, '/upload')
  const names = page.getByRole('list', { name: 'Files' }).locator('bdi')
  await expect.poll(() => names.allTextContents()).toEqual(['TALK.MKV'])

  await page.getByRole('tab', { name: 'Link' }).click()
  await drag('drop', 'call.wav')
  await expect.poll(() => names.allTextContents()).toEqual(['TALK.MKV', 'call.wav'])
})
