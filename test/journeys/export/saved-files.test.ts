/** The same meeting, kept on this computer and in the cloud, saved by the real application through its save dialog. */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { openAndMigrate } from '@main/database/open'
import type { ExportFormat } from '@renderer/lib/export/requests'
import { asStagingId } from '@shared/ids'
import { toMilliseconds } from '@shared/time/durations'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { listFiles } from '@test/fixtures/files-holding'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

const ID = asStagingId('talk')
/**
 * The first name carries markup characters, which have to come out in the export as plain text.
 */
const NAMES = { A: 'Priya <b>&', B: 'Tomás' }
/**
 * Bold marks should vanish in the PDF, while the underscore in user_id must not be taken for
 * emphasis.
 */
const SUMMARY = '# Summary\n\n- **Larch** for user_id ![x](https://example.com/p.png)'
const SEGMENTS = meetingSegments(30)

test('a meeting reads the same from this computer and from the cloud, which learns nothing of the first', async () => {
  // Filled in by prepare, so it holds the real id only after launchSignedIn has returned.
  let cloudId = ''
  const { app, page, cloud } = await launchSignedIn({
    controlled: true,
    prepare({ userDataDir, account, cloud }) {
      mkdirSync(userDataDir, { recursive: true })
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // The title Secret exists in the local copy alone, and the cloud's copy is called Talk.
      // Finding Secret in a request would therefore prove that the local meeting was sent.
      const talk = {
        clientStagingId: ID,
        title: 'Secret',
        durationSeconds: 600,
        segments: SEGMENTS,
        speakerNames: NAMES,
      }
      addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local', surface: 'meeting-live' })
      saveLocalEnrichment(db, { stagingId: ID, summaryMarkdown: SUMMARY })
      db.close()
      // The cloud's copy has its times in milliseconds and carries no words, so equal files also
      // show that these differences do not reach the export.
      const segments = SEGMENTS.map(({ start, end, ...line }) => ({
        ...line,
        words: undefined,
        start: toMilliseconds(start),
        end: toMilliseconds(end),
      }))
      const speakers = Object.entries(NAMES).map(([label, displayName]) => ({ id: label, label, displayName }))
      const createdAt = new Date().toISOString()
      const meeting = { name: 'Talk', createdAt, durationSec: 600, segments, speakers, summaryMarkdown: SUMMARY }
      cloudId = seedTranscripts(cloud, account, [meeting])[0]?.id ?? ''
    },
  })
  // Has to come before the first save, which reads pageModules inside the page.
  await loadPageModules(page)

  async function save(id: string, name: string, format: ExportFormat): Promise<Buffer> {
    // Not awaited here, because the save ends only after the dialog has been answered, and that
    // happens further down.
    const saving = page.evaluate(
      async ({ id, name, format }) => {
        const { buildExportContentFromDetail, fetchTranscriptDetail, saveExport } = pageModules
        const localContent = buildExportContentFromDetail(await fetchTranscriptDetail(id), name)
        const options = { includeSummary: true, title: 'Talk' }
        return saveExport({ transcriptId: id, name, format, options, localContent })
      },
      { id, name, format },
    )
    const dialog = await app.findPage((url) => url.includes('picker'))
    const click = dialog.getByRole('button', { name: 'Save', exact: true }).click()
    // The dialog closes under the click, which can make the click fail although it worked. The
    // close event and the result of the save decide instead.
    await Promise.all([dialog.waitForEvent('close'), click.catch(() => {})])
    expect(await saving).toBe('saved')
    const files = listFiles(join(app.userDataDir, '..'))
    // When no file matches, the empty path makes the read throw, so a missing file fails the test.
    return readFileSync(files.find((path) => path.endsWith(`${name}.${format}`)) ?? '')
  }

  for (const format of ['txt', 'srt', 'md'] as const) {
    const here = String(await save(`local:${ID}`, 'Here', format))
    // Without this, two files that were equally empty would pass the comparison that follows.
    expect(here).toContain('Priya')
    expect(String(await save(cloudId, 'There', format))).toBe(here)
  }
  const pdf = await save(`local:${ID}`, 'Here', 'pdf')
  // The two dashes make pdftotext read from its input and write to its output. The s flag lets the
  // pattern run over line breaks, as the summary and the speaker stand on different lines.
  expect(String(execFileSync('pdftotext', ['-', '-'], { input: pdf }))).toMatch(/Larch for user_id.*Priya <b>&/s)
  // Searches everything that the cloud was sent for traces of the local meeting: its title, its
  // export name, its encoded prefix and its id at the end of a string. Case matters, so the
  // cloud's own Talk and There do not match talk" and Here.
  const sent = cloud.requests.map((request) => JSON.stringify(request)).join()
  expect(sent).not.toMatch(/Secret|Here|local%3A|talk"/)
})
