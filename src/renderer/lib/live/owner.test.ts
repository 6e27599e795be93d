/*
 * Checks how turns and voices get a name: by the microphone, by what the person typed, by the
 * account and by the cloud's labels. The last test feeds the speech timeline with drawn sound, one
 * frame per character, and asks for the source of the whole second.
 */
import { expect, test } from 'vitest'
import { cloudNamesFromUpdate, othersLabelsOf } from './cloud/live-speakers'
import { applyOwnerMicTurns, mergeOwnerMicOverrides, type OwnerMicContext, type OwnerMicTurn } from './owner-mic'
import { ownerDisplayName } from './owner-name'
import { OwnerSpeechTimeline } from './owner-speech-timeline'

/**
 * The spaces around the name show that it is trimmed, as `marked` expects plain "Mara".
 */
const context = { ownerName: ' Mara ', userOverrides: {}, speakerNames: {}, autoNamedLabels: {}, dismissed: {} }
const plain: OwnerMicTurn = { turnOrder: 100_005, speaker: 'A', ownerByMic: true }
const marked: OwnerMicTurn = { ...plain, speakerOverride: 'Mara', speakerOverrideSource: 'owner-mic' }

test.each<[string, Partial<OwnerMicContext>, OwnerMicTurn]>([
  ['nothing else is known', {}, marked],
  ['its label was named automatically', { speakerNames: { A: 'Jo' }, autoNamedLabels: { A: true } }, marked],
  ['a name was typed on it', { userOverrides: { 100005: 'Jo' } }, { ...plain, speakerOverride: 'Jo' }],
  ['a name was typed on its label', { speakerNames: { A: 'Jo' } }, plain],
  ['the name was cleared', { dismissed: { 100005: true } }, plain],
  ['the owner has no name', { ownerName: ' ' }, plain],
])("the owner's turn, when %s", (_, changes, expected) => {
  const known = { ...context, ...changes }
  // One turn has no name yet and the other already has the owner's. Both must end up the same, so
  // each case covers adding a name as well as taking an outdated one away.
  const named = applyOwnerMicTurns([plain, marked], known)

  // Strict, so a name left behind as an undefined key would fail.
  expect(named).toStrictEqual([expected, expected])
  // A second run changes nothing and must return the same list, not an equal copy.
  expect(applyOwnerMicTurns(named, known)).toBe(named)
})

test("a save sends the owner's turns, and typed names win", () => {
  const turns = [marked, { ...marked, turnOrder: 1 }, { ...plain, turnOrder: 2 }]
  // Turn 1 was marked "Mara", but the typed "Jo" replaces it. Turn 2 has no name of its own and is
  // not sent.
  expect(mergeOwnerMicOverrides(turns, { 1: 'Jo' })).toEqual({ 1: 'Jo', 100005: 'Mara' })
})

// Line breaks count as spaces, a number is no name, and 90 characters are cut to 80. The
// placeholder is recognized in any case, which leaves the mailbox "mara".
test.each([
  [{ full_name: ' Mara \n Lind ' }, null, 'Mara Lind'],
  [{ full_name: 'mara@example.com', display_name: 'Mara' }, null, 'Mara'],
  [null, { user_metadata: { full_name: 7, name: 'x'.repeat(90) } }, 'x'.repeat(80)],
  [{ full_name: 'QUORVEL user', display_name: 'Quorvel.com User' }, { email: 'mara@example.com' }, 'mara'],
  [null, null, null],
])('the owner of profile %j and account %j is called %j', (profile, user, name) => {
  expect(ownerDisplayName(profile, user)).toBe(name)
})

test('cloud labels get the names of the voices that are known here', () => {
  const speakers = [
    { label: 'S1', name: null, you: true, person: false },
    { label: 'S2', name: ' Jo ', you: false, person: false },
    { label: 'S3', name: null, you: false, person: false },
  ]
  // "D" points to a voice that is not in the list, so it gets no name and counts for nobody.
  const cloud = { byCloud: { A: 'S1', B: 'S2', C: 'S3', D: 'S4' } }
  expect(cloudNamesFromUpdate({ speakers, cloud }, 'Mara')).toEqual({ A: 'Mara', B: 'Jo' })
  expect(othersLabelsOf({ speakers, cloud })).toEqual(['B', 'C'])
  // Without the voice marked `you`, the nameless "C" no longer counts as someone else. The named
  // "B" still does.
  expect(othersLabelsOf({ speakers: speakers.slice(1), cloud })).toEqual(['B'])
})

/** A character is 100 ms, and `#` is speech. */
test.each([
  { who: 'the owner alone', mic: '.####.###.', system: '..........', source: 'microphone' },
  { who: 'the other side, heard late in the microphone', mic: '....######', system: '######....', source: 'computer' },
  { who: 'a dead microphone', mic: '..........', system: '..........', source: null },
  { who: 'one key click', mic: '...#......', system: '..........', source: null },
  { who: 'a short yes before the other side', mic: '###.......', system: '....######', source: 'computer' },
])('$who', ({ mic, system, source }) => {
  const timeline = new OwnerSpeechTimeline()
  const level = (frame?: string) => (frame === '#' ? 0.1 : 0)
  for (const [index, frame] of [...mic].entries()) timeline.record(index * 100, level(frame), level(system[index]))
  // In the late echo the computer is last heard at 500 ms, so microphone speech up to 900 ms is
  // within the 500 ms of leak and ignored. After the short yes, 3 owner frames stand against 6 of
  // the computer. Of these 9 a source needs 5.4, so the computer wins. A single click stays below
  // the minimum of 3 frames.
  expect(timeline.sourceOf(0, 1000)).toBe(source)
})
