/*
 * Checks how a recording's notes, template, style and spellings end up in the summary prompts, and
 * what is stored afterwards. Most tests fill a fresh database through setUp, then call planSummary
 * or storeSummaryChoice and look at the prompts or the notes row. The others pass plain strings to
 * the shared helpers that clean notes, tidy the model's answer and translate headings. Order
 * matters in the stored cases: a saved local enrichment turns the next summary from a first one
 * into a later one.
 */
import { replaceBlueprintCache } from '@main/database/cache/blueprint-cache'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { updateRows } from '@main/database/rows'
import { writeSetting } from '@main/database/settings'
import { asStagingId } from '@shared/ids'
import { localizeNotesHeadings } from '@shared/summary/notes-headings'
import { BRIEF_STYLE_INSTRUCTION } from '@shared/summary/style-instructions'
import { actionItemsFromWriteUp, ownNotesForSummary, tidyWriteUp } from '@shared/summary/write-up'
import { ADA } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { storeSummaryChoice } from './inputs'
import { planSummary } from './plan'

/**
 * Notes and save rows are found under this prefixed form of the id, while REQUEST carries the bare
 * 'talk'.
 */
const KEY = 'local-staging:talk'
/**
 * The text is a trap for prompt building: `$&` has a special meaning in a JavaScript replacement
 * string, and `{{user_notes}}` looks like a placeholder. The misspelt "Superbase" gives the
 * vocabulary something to correct.
 */
const REQUEST = {
  userId: ADA,
  clientStagingId: asStagingId('talk'),
  transcriptText: 'A: Superbase costs $& {{user_notes}}',
  meetingTitle: '',
}
const SAVE = { id: 'meeting', transcript_id: KEY, notes_markdown: '- Price' }

/**
 * The section with a blank heading must be dropped, which is why the tests expect "Next steps" as
 * number 1. The brief style is stored so that tests can see when a template displaces it.
 */
function setUp() {
  const { db } = setUpStoredData()
  const sections_json = [
    { heading: ' ', description: 'No heading' },
    { heading: 'Next steps', description: 'Who does what next' },
  ]
  const flags = { user_id: null, emoji: null, is_builtin: true, is_public: false, usage_count: 0 }
  const sales = { ...flags, id: 'sales', name: 'Sales call', category: 'sales', meeting_context: '', sections_json }
  replaceBlueprintCache(db, [sales, { ...sales, id: 'free', sections_json: [] }])
  writeSetting(db, 'summary_style', 'brief')
  return db
}

test('edited notes win over those saved at Stop, and a template picked now over the stored one', async () => {
  const db = setUp()
  // With skip_enhance set, the save does not count as about to write the notes up, so planSummary
  // builds a write-up prompt.
  insertSaveQueueItem(db, ADA, { ...SAVE, skip_enhance: 1, template_id: 'sales' })
  expect((await planSummary(db, REQUEST)).writeUp?.prompt).toContain(
    "1. **Next steps**: Who does what next\n\nTHE PERSON'S NOTES:\n- Price\n",
  )

  saveMeetingNotes(db, KEY, { rawContent: '- Ask about security' })
  // An explicit null means no template, whereas leaving templateId out, as above, falls back to
  // the stored 'sales'.
  const { templateId, writeUp } = await planSummary(db, { ...REQUEST, templateId: null })
  expect([templateId, writeUp?.notes]).toEqual([null, '- Ask about security'])
  expect(writeUp?.prompt).not.toMatch(/Next steps|Be brief/)
})

test('without notes the template shapes the combined summary, and without a template the style does', async () => {
  const db = setUp()
  // This filler text counts as no notes, so no write-up is planned.
  saveMeetingNotes(db, KEY, { rawContent: '_(No manual notes taken)_' })
  const { combined, writeUp } = await planSummary(db, { ...REQUEST, templateId: 'sales' })
  expect(writeUp).toBeUndefined()
  expect(combined.prompt).toMatch(/## Meeting type: Sales call\n.+\n\n1\. \*\*Next steps.+\n\n# Topics/)
  const free = await planSummary(db, { ...REQUEST, templateId: 'free' })
  // Even a template without sections keeps the style instruction out.
  for (const { prompt } of [combined, free.combined]) expect(prompt).not.toContain(BRIEF_STYLE_INSTRUCTION)
  expect((await planSummary(db, REQUEST)).combined.prompt).toContain(BRIEF_STYLE_INSTRUCTION)
})

test("both prompts read the person's spellings, and neither a term nor the transcript fills a placeholder", async () => {
  const db = setUp()
  saveMeetingNotes(db, KEY, { rawContent: '- Price' })
  // The term must lose its braces, or filling the prompt could put the whole transcript in its
  // place. "Terraform" is left out of the expected list because nothing in the transcript
  // resembles it.
  writeSetting(db, 'custom_vocabulary', '["{{transcript}}"]')
  writeSetting(db, 'term_pack_vocabulary', '["Terraform", "Supabase"]')
  const { combined, writeUp } = await planSummary(db, REQUEST)
  for (const built of [combined, writeUp]) {
    expect(built?.prompt).toMatch(
      /^Rules.*:\n- The person's own spellings for names and terms: transcript; Supabase\. /m,
    )
    // Exactly two pieces means the transcript occurs once, with its `$&` and braces untouched.
    const around = built?.prompt.split('```transcript\nA: Supabase costs $& {{user_notes}}\n```')
    expect(around).toEqual([expect.not.stringContaining('{{'), expect.not.stringContaining('{{')])
  }
})

test("takes the model's earlier additions and pictures out of the notes", () => {
  const raw =
    '## Price\n<!--ai-start-->\n- Added\n<!--ai-end-->\n\n![a](data:image/png;base64,AA==)<img src="x">\nNo notes on tax'
  expect(ownNotesForSummary(raw)).toBe('## Price\n\nNo notes on tax')
})

test("tidies the model's lines and leaves the person's", () => {
  const own = '**Date:** ask Ben\n* mine'
  // The Attendees line goes, but the Date line of the same shape stays because it is in the
  // person's notes. The fence and the lone dash go too, and three blank lines shrink to one.
  const answer = `\`\`\`md\n**Attendees:** A\n${own}\n-\n  *   added\n\n\n\n- [ ] **Send** it (Legal, Ben)\n- [x] Call\n- [ ] (Ben)\n\`\`\``
  const writeUp = tidyWriteUp(answer, own)
  expect(writeUp).toBe(`${own}\n  - added\n\n- [ ] **Send** it (Legal, Ben)\n- [x] Call\n- [ ] (Ben)`)
  // The array must match in length, so the checkbox holding just "(Ben)" yields no action item. Of
  // "(Legal, Ben)" the first name becomes the owner.
  expect(actionItemsFromWriteUp(writeUp)).toMatchObject([
    { owner: 'Legal', action: 'Send it' },
    { owner: '', action: 'Call' },
  ])
})

test('a plain summary makes a notes row only to remember its template', () => {
  const db = setUp()
  storeSummaryChoice(db, REQUEST.clientStagingId, { fromNotes: false, writeUp: '', templateId: null })
  expect(getMeetingNotes(db, KEY)).toBeNull()
  storeSummaryChoice(db, REQUEST.clientStagingId, { fromNotes: false, writeUp: '', templateId: 'sales' })
  expect(getMeetingNotes(db, KEY)).toMatchObject({ raw_content: '', enhanced_content: null, template_id: 'sales' })
})

test.each([
  { name: 'is writing them up', save: { status: 'enhancing' }, writesUp: false },
  { name: 'has written them up', save: { status: 'complete' }, enhancedContent: '- Price: high', writesUp: false },
  { name: 'failed to', save: { status: 'enhancing', error_message: 'enhance_llm_failed: empty' }, writesUp: true },
  { name: 'was not allowed to', save: { status: 'complete' }, writesUp: true },
] as const)(
  'when the save $name, a first summary writes the notes up: $writesUp',
  async ({ save, writesUp, ...notes }) => {
    const db = setUp()
    insertSaveQueueItem(db, ADA, SAVE)
    // The state is set after the insert, so each case starts from the same queued save.
    updateRows(db, 'meeting_save_queue', save, 'id = ?', SAVE.id)
    saveMeetingNotes(db, KEY, { rawContent: '- Price', ...notes })
    expect('prompt' in ((await planSummary(db, REQUEST)).writeUp ?? {})).toBe(writesUp)
    // Once an enrichment row exists, the save's state no longer matters and all four cases must
    // plan a write-up.
    saveLocalEnrichment(db, {
      stagingId: REQUEST.clientStagingId,
      summaryMarkdown: 'First',
      generatedAt: 1,
      modelId: 'm',
    })
    expect((await planSummary(db, REQUEST)).writeUp).toBeDefined()
  },
)

test("a first summary leaves the meeting's enhanced notes, and a second one keeps the person's lines and pictures", () => {
  const db = setUp()
  const { clientStagingId: stagingId } = REQUEST
  const rawContent = 'Larch\n![](data:image/png;base64,AA==)'
  saveMeetingNotes(db, KEY, { rawContent, enhancedContent: 'Edited by hand' })
  // Enhanced notes exist and no enrichment row does, so the write-up 'First' is dropped.
  storeSummaryChoice(db, stagingId, { fromNotes: true, writeUp: 'First', templateId: null })
  expect(getMeetingNotes(db, KEY)?.enhanced_content).toBe('Edited by hand')
  saveLocalEnrichment(db, { stagingId, summaryMarkdown: 'First', generatedAt: 1, modelId: 'm' })
  // Now the write-up is merged: the hand-edited line missing from the raw notes is added after
  // them, and 'Second' follows between the markers.
  storeSummaryChoice(db, stagingId, { fromNotes: true, writeUp: 'Second', templateId: null })
  expect(getMeetingNotes(db, KEY)?.enhanced_content).toBe(
    `${rawContent}\n\nEdited by hand\n<!--ai-start-->\nSecond\n<!--ai-end-->`,
  )
})

test("puts the fixed headings and labels into the notes' language, and nothing else", () => {
  // "Examens", "Summary" and "High" must survive, since only fixed headings, labels and the "Not
  // specified" value are translated.
  const notes =
    '## Key takeaways:\n## Budget\n- **Examens:** Summary\n**Rating:** Positive\n- **Léa**: lire | Due: Not specified | Priority: High'
  expect(localizeNotesHeadings(notes, 'fr-CA')).toBe(
    '## Points clés\n## Budget\n- **Examens:** Summary\n**Évaluation:** Positive\n- **Léa**: lire | Échéance: Non précisé | Priorité: High',
  )
  expect([localizeNotesHeadings(notes, 'en'), localizeNotesHeadings(notes)]).toEqual([notes, notes])
})
