import { expect, test } from 'vitest'
import { liveScreenChipState } from './screen-chip-state'
import { buildSpeakerStrip, condenseRuns } from './speaker-strip'

const turn = (speaker: string | undefined, text: string) => ({ speaker, text, startMs: 0, endMs: 0, isFinal: true })

test('the speaker strip counts the words of each run, past turns without a speaker or a word', () => {
  const [secondOfA, ofB] = [turn('A', 'three'), turn('B', 'four')]
  expect(buildSpeakerStrip([turn(undefined, 'hello'), turn('A', ' ')])).toBeNull()
  expect(buildSpeakerStrip([turn('A', ' one  two'), turn('B', ''), turn(undefined, 'hm'), secondOfA, ofB])).toEqual({
    runs: [
      { speaker: 'A', words: 3 },
      { speaker: 'B', words: 1 },
    ],
    speakers: [
      { speaker: 'A', turn: secondOfA },
      { speaker: 'B', turn: ofB },
    ],
  })
})

test('a long meeting’s runs are joined to fit, and everybody keeps their share', () => {
  const strip = buildSpeakerStrip(
    Array.from({ length: 8 }, (_, index) => (index % 2 ? turn('B', 'no') : turn('A', 'yes it is'))),
  )
  expect(strip && condenseRuns(strip, 4).map(({ speaker, words }) => speaker + words)).toEqual(['A6', 'B2', 'A6', 'B2'])
})

test.each([
  [{}, 'add'],
  [{ liveFor: 'm', hasVideoLink: true }, 'video'],
  [{ liveFor: 'other', starting: true }, 'none'],
  [{ startingFor: 'm' }, 'none'],
  [{ hasVideoLink: true }, 'none'],
  [{ status: 'enhancing' }, 'none'],
  [{ meetingSessionId: null }, 'none'],
] as const)('the screen chip with %o is %s', (changes, state) => {
  const recording = { meetingSessionId: 'm', liveFor: null, startingFor: null, starting: false, hasVideoLink: false }
  expect(liveScreenChipState({ ...recording, status: 'recording', ...changes })).toBe(state)
})
