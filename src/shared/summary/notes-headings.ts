/*
 * Maps the headings and labels of notes to keys of the word tables. headingKeyOf goes from a
 * heading in English or another listed language to its key, and localizeNotesHeadings goes from
 * the English words to those of one language. Both compare lower-cased text, so the keys of the
 * two maps have to be lower case. Text without a matching key stays as it was.
 */
import { type NotesWords, WORDS } from './notes-words'

const HEADINGS = new Map<string, keyof NotesWords>([
  ['one-liner summary', 'oneLinerSummary'],
  ['one liner summary', 'oneLinerSummary'],
  ['oneliner summary', 'oneLinerSummary'],
  ['suggested transcript name', 'suggestedName'],
  ['summary', 'summary'],
  ['key takeaways', 'keyTakeaways'],
  ['detailed summary', 'detailedSummary'],
  ['topics', 'topics'],
  ['sentiment', 'sentiment'],
  ['overall sentiment', 'overallSentiment'],
  ['action items', 'actionItems'],
])

const LABELS = new Map<string, keyof NotesWords>([
  ['one-liner', 'oneLiner'],
  ['one liner', 'oneLiner'],
  ['name', 'name'],
  ['label', 'label'],
  ['tooltip', 'tooltip'],
  ['importance', 'importance'],
  ['mentions', 'mentions'],
  ['rating', 'rating'],
  ['key factors', 'keyFactors'],
  ['tone changes', 'toneChanges'],
])

/** Which of the fixed headings this is, in any of their languages. */
export function headingKeyOf(heading: string): keyof NotesWords | undefined {
  const text = heading.replace(/[\s#:：]+$/, '').toLowerCase()
  const isTranslated = (key: keyof NotesWords) =>
    Object.values(WORDS).some((words) => words?.[key].toLowerCase() === text)
  // Several spellings share one key, so the Set tries each key once. If a translated word fits two
  // keys, the one listed first in HEADINGS wins.
  return HEADINGS.get(text) ?? [...new Set(HEADINGS.values())].find(isTranslated)
}

/** For a combined summary that is kept as the person's notes. The parser can't read it afterwards. */
export function localizeNotesHeadings(notes: string, language?: string | null): string {
  const words = WORDS[language?.toLowerCase().split(/[-_]/)[0] ?? '']
  return words ? notes.replace(/.+/g, (line) => localizeLine(line, words)) : notes
}

function localizeLine(line: string, words: NotesWords): string {
  const [, hashes, heading] = /^(#{1,6}\s+)(.+?)\s*[:：]?\s*$/.exec(line) ?? []
  if (heading) {
    const key = HEADINGS.get(heading.toLowerCase())
    // A translated heading loses its closing colon, an unknown one keeps it: "## Topics:" becomes
    // "## " and the word alone.
    return key ? hashes + words[key] : line
  }
  const labelled = line.replace(/\*\*([a-z][a-z -]{1,20}):\*\*/gi, (whole, label: string) => {
    const key = LABELS.get(label.toLowerCase())
    return key ? `**${words[key]}:**` : whole
  })
  // Without this test, "Not specified" in ordinary prose would be translated too.
  if (!/\| (?:Due|Priority):/.test(labelled)) return labelled
  return labelled
    .replace(/\| Due: */, `| ${words.due}: `)
    .replace(/\| Priority: */, `| ${words.priority}: `)
    .replaceAll(': Not specified', `: ${words.notSpecified}`)
}
