import { expect, test } from 'vitest'
import { runLivePostPersistSteps } from './post-persist-steps'

const ALL = ['check', 'speakers', 'store', 'vocabulary', 'voices', 'summary', 'flip']
const UNLABELLED = ['check', 'speakers', 'clear', 'vocabulary', 'voices', 'summary', 'flip']
const DONE = { diarized: true, enriched: true, enrichedFrom: 'diarized', flipped: true, failedSteps: [] }
const RAW = { diarized: false, enrichedFrom: 'raw' }

test.each([
  { name: 'all goes well', ran: ALL, outcome: {} },
  { name: 'the check fails', failing: ['check'], ran: ALL, outcome: { failedSteps: ['final-transcript'] } },
  { name: 'no speakers are found', hasSpeakers: false, ran: UNLABELLED, outcome: RAW },
  {
    name: 'everything fails',
    failing: ['speakers', 'vocabulary', 'voices', 'summary', 'flip'],
    ran: UNLABELLED,
    outcome: {
      ...RAW,
      enriched: false,
      flipped: false,
      failedSteps: ['diarize', 'vocabulary', 'voice-match', 'auto-enrich', 'flip'],
    },
  },
  {
    name: 'the text is blank',
    text: ' ',
    ran: ALL.filter((step) => step !== 'summary'),
    outcome: { enriched: false, enrichedFrom: null },
  },
  {
    name: 'the application quits during the check',
    abortsIn: 'check',
    ran: ['check', 'clear', 'flip'],
    outcome: { ...RAW, enriched: false },
  },
])('the steps when $name', async ({ failing, hasSpeakers = true, text = 'Hello', abortsIn, ...expected }) => {
  const ran: string[] = []
  const quit = new AbortController()
  function run<Result>(step: string, result?: Result): Result {
    ran.push(step)
    if (step === abortsIn) quit.abort()
    if (failing?.includes(step)) throw new Error(step)
    return result as Result
  }
  const segments = [{ start: 0, end: 1, text }]
  const outcome = await runLivePostPersistSteps({
    segments,
    signal: quit.signal,
    finalTranscript: async () => run('check', [...segments]),
    diarize: async (lines) => run('speakers', hasSpeakers ? [...lines] : lines),
    writeDiarizedStagingJson: async () => run('store'),
    clearSpeakersPending: async () => run('clear'),
    applyVocabulary: async () => run('vocabulary'),
    matchVoices: async () => run('voices'),
    autoEnrich: async () => run('summary'),
    markReadyForSync: () => run('flip'),
    onFailure: () => {},
  })
  expect({ ran, outcome }).toEqual({ ran: expected.ran, outcome: { ...DONE, ...expected.outcome } })
})
